import { parseArgs } from 'node:util'
import { addCompany, faultOfOrder, type CompanyOrder } from '../server/companies/add'
import { openData } from '../server/companies/data'
import { askRunningServer, FolderInUse } from '../server/core/folder'
import { CannotStart, giveUp } from '../server/core/start'
import { serverSettings } from '../server/settings'

const usage = new CannotStart(
  'npm run add-company -- <subdomain> <e-mail of the owner> [--name "Acme Ltd"] [--currency EGP] [--apps crm,invoices]',
)

const readOrder = (): CompanyOrder => {
  try {
    const options = { name: { type: 'string' }, currency: { type: 'string' }, apps: { type: 'string' } } as const
    const { values, positionals } = parseArgs({ options, allowPositionals: true })
    if (positionals.length !== 2) throw usage
    return { subdomain: positionals[0], email: positionals[1], ...values }
  } catch {
    return giveUp(usage)
  }
}

const add = async (order: CompanyOrder): ReturnType<typeof addCompany> => {
  // A slip must not leave a new database behind.
  const refused = faultOfOrder(order)
  if (refused) return { refused }
  try {
    const database = await openData(undefined, console.log)
    return await addCompany(database, order).finally(() => database.close())
  } catch (error) {
    // A running server has locked its embedded database, so it adds the company itself.
    const answer = error instanceof FolderInUse && (await askRunningServer(serverSettings.DATA_DIR, order))
    return answer || giveUp(error)
  }
}

const added = await add(readOrder())
if ('refused' in added) giveUp(new CannotStart(added.refused))
else
  console.log(
    `Address     ${added.address}\nOwner       ${added.email}\n${added.password ? `Password    ${added.password}  (shown only now)` : 'It has the named apps now.'}`,
  )
process.exit()
