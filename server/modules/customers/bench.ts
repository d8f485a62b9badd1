/*
 * Measures searches among 50,000 customers and imports of 5,000 more beside them. The customers
 * are inserted before their contacts, which are selected from them. The searches run before the
 * imports, so they meet just the generated customers.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { upload } from '../../testing/spreadsheets'

const at = 'modules/common/resources/customers'

export default defineBench(async ({ owner, fill, figure }) => {
  await owner.post(`${at}/fields`, { name: 'Tax Office', is_searchable: true })
  await fill(
    sql`
      insert into customers (company_name, country_code, referral, search_text)
      select 'Company ' || md5(n::text), 'EG', 'Google',
        concat_ws(chr(10), 'company ' || md5(n::text), 'person ' || n, 'person' || n || '@example.com', '+2010' || 10000000 + n)
      from generate_series(1, 50000) n`,
    sql`
      insert into customer_contacts (customer_id, is_primary, name, contact_phone, number)
      select id, true, 'Person ' || id, jsonb_build_object('value', '+2010' || 10000000 + id, 'country', 'EG'), '+2010' || 10000000 + id
      from customers`,
  )

  // Number 31415 is the one match, since 314150 and above are never generated. Its phone is +2010
  // followed by 10000000 + 31415, which is 01010031415 when written locally.
  const baseline = sql`select * from customers where search_text like '%person 31415%' order by id desc limit 15`
  for (const [by, text] of Object.entries({ name: 'Company c4ca42', contact: 'Person 31415', number: '01010031415' }))
    await figure(`Searching 50,000 customers by ${by}`, () => owner.get(`${at}?search=${text}`), {
      baseline,
      atMost: 50,
    })

  // Each run has its own file, as importing one twice would meet its own customers. Row 7 of run 2
  // is `Shop 2-7` with the number 01121000007. Building the files here keeps that work out of the
  // figure.
  const files = await Promise.all(
    [0, 1, 2, 3, 4].map(run =>
      upload([
        ['company_name', 'contact_name', 'contact_phone', 'tags'],
        ...Array.from({ length: 5000 }, (_, row) => [`Shop ${run}-${row}`, 'Amal', `011${run}${1000000 + row}`, 'New']),
      ]),
    ),
  )
  await figure('Importing 5,000 customers beside them', run => owner.post(`${at}/import`, files[run]), {
    atMost: 15_000,
  })
})
