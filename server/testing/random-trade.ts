/*
 * Sets up a small company and returns a `next` that does one random operation in it per call.
 * Operations come from here, from the buying, selling and settling lists and from the apps'
 * proofs, and all work through the same `tools`. `send` makes each request, logs and counts it,
 * and keeps accepted records in `made`; `on` takes its records from there, so earlier answers feed
 * later requests. All draws come from one generator in the order of the calls, so one more draw
 * anywhere changes the rest of a seed's run.
 */
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { and, eq, inArray, ne, type SQL } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import { fixedRandom } from '../core/seeding'
import { openAccounts, standardAccounts } from '../modules/books'
import { accounts } from '../modules/books/tables'
import { areas, branches } from '../modules/common/tables'
import { customers } from '../modules/customers/tables'
import { suppliers } from '../modules/suppliers/tables'
import type { Answer } from './company'
import { buyingOperations } from './random-buying'
import { sellingOperations } from './random-selling'
import { settlingOperations } from './random-settling'
import { proofs } from './proofs'
import { paths, type Made, type Operation, type Tools } from './random-tools'
import { company } from './suite'

const resources = 'modules/common/resources'

/**
 * What one unit of each currency is worth in EGP. `rateOf` divides two of them, so a dollar is
 * 48.37 in a company that keeps EGP and 0.708978 in one that keeps JOD.
 */
const worth = { EGP: 1, USD: 48.37, JOD: 68.225, KWD: 157.413 }
type Currency = keyof typeof worth
/** The company has no exchange rate for dinars of Kuwait, so these need one in each document. */
const currencies: Currency[] = ['EGP', 'USD', 'JOD']
/** Rounded like the exchange rate of a day. */
const rateOf = (currency: Currency, base: Currency) => Number((worth[currency] / worth[base]).toFixed(6))

/**
 * An app's own kinds join the common ones, and an app that names a common kind again replaces its
 * path. `send` finds its path here, and `made` gets a map for each key.
 */
const known: Record<string, string> = Object.assign({}, paths, ...proofs.map(proof => proof.paths))

/**
 * Counts from the clock, so a seed fixes how many days back something is dated, not the date
 * itself.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000)

/**
 * Two branches with a warehouse each, three currencies whose rates have changed, and some customers, suppliers and
 * items.
 */
const smallCompany = async (base: Currency, here: Awaited<ReturnType<typeof company>>) => {
  // Comes first, so that the rates, items and stock below are created in a company that already
  // has its currency.
  await here.owner.post('modules/settings', { group: 'general', key: 'app_currency', value: base })
  // The setup has to succeed, so a refusal fails the test here and names the path. Later
  // operations may be refused, and `send` only counts that.
  const add = async (path: string, body: object): Promise<Made> => {
    const answer = await here.owner.post(path, body)
    expect(answer.body, path).toMatchObject({ status: 'success' })
    return answer.body.data
  }
  await add(`${resources}/branches`, { name: 'Second' })
  // Hides the outer `known` within this function. The rows are written straight to the database,
  // the area first because the suppliers and warehouses need its id.
  const known = await asOwner(here, async context => {
    const { db } = context
    const [area] = await db
      .insert(areas)
      .values({ name: { en: 'Dokki', ar: 'الدقي' }, country_code: 'EG' })
      .returning()
    // A and B have no currency of their own. D has one without an exchange rate, as `currencies`
    // leaves KWD out.
    const buyers = { A: null, B: null, C: 'USD', D: 'KWD' }
    const sellers = { A: base, B: base, C: 'USD' }
    return {
      area,
      chart: await standardAccounts(context),
      branches: await db.select().from(branches),
      customers: await db
        .insert(customers)
        .values(
          Object.entries(buyers).map(([name, currency]) => ({
            company_name: `Buyer ${name}`,
            currency,
            country_code: 'EG',
            referral: 'Other',
          })),
        )
        .returning(),
      suppliers: await db
        .insert(suppliers)
        .values(Object.entries(sellers).map(([name, currency]) => ({ name, currency, area_id: area.id })))
        .returning(),
    }
  })
  // Three rates for each foreign currency, each with its own start. A dollar in EGP is entered at
  // 48.37, then 49.86947 and then 47.74119. Dates go back up to 59 days at first, so documents
  // fall before, between and after the two changes.
  for (const from_currency of currencies.filter(currency => currency !== base))
    for (const [days, factor] of [
      [200, 1],
      [40, 1.031],
      [15, 0.987],
    ])
      await add(`${resources}/currency-exchange-rates`, {
        from_currency,
        to_currency: base,
        rate: rateOf(from_currency, base) * factor,
        starts_at: daysAgo(days),
      })

  // The items have to exist before the warehouses, whose opening stock lists them.
  const [items, warehouses]: Made[][] = [[], []]
  for (const name of ['Lamp', 'Chair', 'Rope'])
    items.push(await add(`${resources}/items`, { name, price: 99, cost: 7.77, commission_rate: 3 }))
  for (const { id: branch_id, name } of known.branches) {
    const warehouse = await add('modules/wsm/warehouses', { name, code: name, area_id: known.area.id, branch_id })
    const lines = items.map(({ id }) => ({ id, quantity: 25, custom_cost: 33.333 }))
    // Dated before the oldest operation, which is 59 days back unless `dates` is changed. Each
    // warehouse starts with 25 of each item, far less than the 900 that `quantity` can ask for.
    await add(paths.notes, { type: 'opening_stock', warehouse_id: warehouse.id, date: daysAgo(100), items: lines })
    warehouses.push(warehouse)
  }
  const codes = await asOwner(here, async context => {
    // Has to run before the codes are read, since they are looked up in the accounts of these
    // customers and suppliers.
    for (const kind of [modelClass.customer, modelClass.supplier]) await openAccounts(context, kind)
    const codesOf = async (which: SQL) =>
      (await context.db.select().from(accounts).where(which)).map(({ code }) => code)
    // In SQL a comparison with null is not true, so an account without a currency does not count
    // as foreign.
    return {
      parties: await codesOf(eq(accounts.targetable_type, modelClass.customer)),
      others: await codesOf(inArray(accounts.role, ['walkIn', 'accrued'])),
      foreign: await codesOf(
        and(
          inArray(accounts.targetable_type, [modelClass.customer, modelClass.supplier]),
          ne(accounts.currency, base),
        )!,
      ),
    }
  })
  return { here, ...known, items, warehouses, ...codes }
}

/**
 * A company in which random operations follow each other, valid and invalid ones. The same seed always gives the same
 * run.
 */
export const randomTrade = async (seed: number, given?: Awaited<ReturnType<typeof company>>) => {
  // Every fifth company has a currency with three decimals.
  const base = seed % 5 ? 'EGP' : 'JOD'
  const { here, chart, branches, customers, parties, others, foreign, suppliers, items, warehouses } =
    await smallCompany(base, given ?? (await company()))
  // The only source of chance in this function. The helpers below and the operations that use them
  // all draw from it in turn.
  const random = fixedRandom(seed)
  const chance = (share: number) => random() < share
  // Gives undefined for an empty list, and `on` relies on that. It still uses up a draw.
  const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)]
  // Starts at 0.01, so it is never 0: `figure(200, 3)` lies between 0.01 and 200.01.
  const figure = (most: number, decimals = 2) => Number((0.01 + random() * most).toFixed(decimals))
  // An object rather than a number, because the caller gets it too and `date` reads `daysBack`
  // again on each call.
  const dates = { daysBack: 60 }
  const date = () => daysAgo(Math.floor(random() * dates.daysBack))
  // About one in a hundred is 0, one is -1 and one is 900, which gives the company requests with
  // unusual quantities; the rest are ordinary.
  const quantity = () => (chance(0.03) ? pick([0, -1, 900]) : pick([1, 2, 3, 0.5, 1.333]))
  // Calls `make` anew for each entry, so the entries differ. Half of the lists have just one.
  const some = <T>(make: () => T) => Array.from({ length: pick([1, 1, 2, 3]) }, make)
  // Draws a currency only if none is passed; null would be kept as it is. For a foreign currency
  // the document's rate is 1 to 5 percent above that of `worth`, as `figure(0.04, 4)` gives 0.01
  // to 0.05. The company's own currency has the rate 1.
  const money = (currency = pick(currencies)) => ({
    currency,
    currency_rate: currency === base ? 1 : rateOf(currency, base) * (1 + figure(0.04, 4)),
  })
  const method = () => pick([{}, {}, { method: 'check', check_status: 'under_collect' }, { method: 'deduction_taxes' }])

  const made = Object.fromEntries(Object.keys(known).map(kind => [kind, new Map()])) as Tools['made']
  const log: string[] = []
  /** How often each kind of operation was accepted and refused. */
  const counts: Record<string, { accepted: number; refused: number }> = {}
  // Does not throw for a refused request: the answer is logged, counted and returned, and `made`
  // stays as it was.
  const send: Tools['send'] = async (verb, kind, below, body) => {
    const path = [known[kind], ...below].join('/')
    const headers = { 'client-branch-id': String(pick(branches).id) }
    const answer = await (verb === 'delete' ? here.owner.delete(path, headers) : here.owner[verb](path, body, headers))
    log.push(
      `${verb} ${path} ${JSON.stringify(body) ?? ''} → ${answer.status} ${answer.body.data?.id ?? JSON.stringify(answer.body)}`,
    )
    // Ids are left out of the key, so that the same operation on different records is counted
    // together: a `put` to notes, 12, state counts as `notes put state`.
    const counted = (counts[[kind, verb, ...below.filter(part => Number.isNaN(Number(part)))].join(' ')] ??= {
      accepted: 0,
      refused: 0,
    })
    counted[answer.status < 300 ? 'accepted' : 'refused']++
    // Expects the id as the last part of the path. A deleted record has to go, or `on` would keep
    // choosing it.
    if (answer.status < 300 && verb === 'delete') made[kind].delete(Number(below.at(-1)))
    else if (answer.status < 300)
      for (const record of [answer.body.data ?? []].flat()) made[kind].set(record.id, record)
    return answer
  }
  // Only prepares the operation; the record is chosen when it runs. If none fits, it returns
  // undefined and `next` tries another one.
  const on: Tools['on'] =
    (kind, work, fits = () => true) =>
    () => {
      // Filters first, so these are the last six that fit. A map keeps a record's place when it is
      // set again, so a change does not make an old record new. `fits` runs once for each record,
      // so a condition such as `chance(0.1)` draws for each of them and is more likely to find one
      // as records add up.
      const record = pick([...made[kind].values()].filter(fits).slice(-6))
      return record && work(record)
    }

  const soldLine = () => {
    const item_id = pick(items).id
    return {
      item_id,
      // Otherwise it bills a part of a repair or not, depending on what came first.
      service_order_id: null,
      itemizable_type: modelClass.item,
      itemizable_id: item_id,
      quantity: quantity(),
      currency_price: figure(200, 3),
      discount_value: pick([0, 0, 7.5]),
      tax_value: pick([0, 5, 14]),
      tax_included: chance(0.3),
    }
  }
  const sale = () => ({
    ...money(),
    items: some(soldLine),
    payment_type: pick(['cash', 'installment', 'installment']),
    discount_type: 'percentage',
    tax_type: 'percentage',
    extra_tax: pick([null, 'supplies']),
  })
  // In the other cases the keys are absent, so spreading this over a copied sale leaves the sale's
  // own warehouse in place.
  const delivered = () => (chance(0.6) ? { warehouse_id: pick(warehouses).id, validate_wsm_stock: true } : {})
  const invoice = () => ({
    ...sale(),
    ...delivered(),
    invoice_date: date(),
    is_draft: chance(0.15),
    currency_shipping_cost: pick([0, figure(20)]),
    total_discount_type: 'percentage',
    total_discount_value: pick([0, 3]),
    paid_amount: pick([0, 0, figure(10)]),
  })
  // Buys three times what `quantity` gives, so 0.5 becomes 1.5, -1 becomes -3 and 900 becomes
  // 2700.
  const boughtLine = () => ({
    item_id: pick(items).id,
    quantity: quantity() * 3,
    price: figure(90, 3),
    percentage_tax: true,
    tax_value: pick([0, 14]),
  })
  const purchase = () => ({
    ...money(),
    supplier_id: pick(suppliers).id,
    start_date: date(),
    is_draft: chance(0.15),
    payment_type: 'installment',
    items: some(boughtLine),
    shipping_cost: pick([0, figure(30)]),
    extra_tax: pick([null, 'supplies']),
    adv_payment_value: pick([0, figure(5)]),
    adv_payment_paid: true,
  })
  const noteLines = () => some(() => ({ id: pick(items).id, quantity: quantity(), custom_cost: figure(60, 4) }))
  // `more` is spread last, so it can replace the warehouse and the lines, as transfers and
  // `noteFor` do.
  const note = (type: string, more: object = {}) =>
    send('post', 'notes', [], { type, warehouse_id: pick(warehouses).id, date: date(), items: noteLines(), ...more })
  // Returns a function of the document, so that it can be handed to `on`. The note covers only the
  // first line, either in full or with a quantity of 0.5.
  const noteFor = (type: string) => (document: Made) =>
    note(type, {
      reference_type: document.model_name,
      reference_id: document.id,
      items: [{ id: document.items[0].item_id, quantity: pick([0.5, document.items[0].quantity]) }],
    })
  const payable = ({ model_name, id }: Made) => ({ payable_type: model_name, payable_id: id })
  // Uses the order's `currency_sales` if there is no `currency_total`, and 100 if there is
  // neither. A third of 120 is taken as 0.333, which gives 39.96 and leaves a small rest.
  const part = (document: Made) =>
    roundMoney(
      (document.currency_total ?? document.currency_sales ?? 100) * pick([0.1, 0.333, 0.5, 1]),
      document.currency,
    )
  // An undefined `confirmed_at` is dropped from the JSON, so two of three requests do not mention
  // it.
  const installment = (document: Made) =>
    send('post', 'installments', [], {
      ...payable(document),
      amount: part(document),
      discount: pick([0, 0, 0.07]),
      status: pick(['pending', 'completed']),
      pay_at: date(),
      completed_at: date(),
      confirmed_at: pick([undefined, undefined, date()]),
    })
  const revenue = (document: Made) =>
    send('post', 'revenues', [], { ...payable(document), ...method(), amount: part(document), paid_at: date() })
  const tools: Tools = {
    owner: here.owner,
    base,
    branches,
    warehouses,
    customers,
    parties,
    others,
    suppliers,
    items,
    chart,
    made,
    chance,
    pick,
    some,
    figure,
    date,
    quantity,
    money,
    method,
    soldLine,
    send,
    on,
  }
  /** Picks a record from the list in which finance or the storekeeper finds the payments or notes of all apps. */
  const onListed =
    (kind: keyof typeof paths, work: (record: Made) => Promise<Answer>, query = () => 'branch_id=all'): Operation =>
    async () => {
      // The list does not go through `send`, so it is neither logged nor counted. If it has no
      // data, the operation returns undefined and `next` goes on.
      const listed: Made[] = (await here.owner.get(`${paths[kind]}?${query()}`)).body.data ?? []
      // Goes from the end to the start, so that new records from the top of the list come last in
      // the map, where `on` looks.
      for (const record of listed.toReversed()) made[kind].set(record.id, record)
      return listed.length ? work(pick(listed)) : undefined
    }
  const ofSomeDocument = () => {
    // Chooses the kind before the record, so a kind with few records is as likely as one with
    // many.
    const document = pick([...pick(Object.values(made)).values()].slice(-6))
    return `payable_type=${encodeURIComponent(document?.model_name)}&payable_id=${document?.id}`
  }
  // Lets drafts and canceled sales through, unlike `isOpenSale` in the selling and settling
  // operations.
  const isSale = ({ type }: Made) => type === 'invoices'
  // Looks only at the state, so payments by other methods pass too if they are neither collected
  // nor canceled.
  const isCheck = ({ is_collected, canceled_at }: Made) => !is_collected && !canceled_at
  // Invoices are changed with `post`, the other kinds with `put`. `values` builds all its
  // alternatives before one is picked, so each of them uses up its draws.
  const change = (kind: keyof typeof paths, values: (record: Made) => object[]) =>
    on(kind, record => send(kind === 'invoices' ? 'post' : 'put', kind, [record.id], pick(values(record))))

  // These need no earlier record and always send something. They get the trade started, and thanks
  // to them `next` comes to an end.
  const creating = [
    () => send('post', 'orders', [], { ...sale(), customer_id: pick(customers).id }),
    () =>
      send('post', 'invoices', [], {
        ...invoice(),
        ...(chance(0.1) ? { client_type: 'anonymous' } : { invoiceable_id: pick(customers).id }),
      }),
    () => send('post', 'purchases', [], purchase()),
  ]
  // An operation is as likely as the number of times it is listed, so creating is listed twice.
  const operations = [
    ...creating,
    ...creating,
    on('orders', ({ id, customer_id, currency, items }) =>
      send('post', 'invoices', [], {
        ...invoice(),
        ...money(currency),
        sales_order_id: id,
        invoiceable_id: customer_id,
        ...(chance(0.6) && { items }),
      }),
    ),
    on(
      'invoices',
      sold =>
        send('post', 'invoices', [], {
          ...sold,
          ...delivered(),
          type: pick(['bounce_invoice', 'credit_note_invoice']),
          reference_id: chance(0.9) ? sold.id : null,
          invoice_date: date(),
          items: pick([sold.items, [{ ...sold.items[0], quantity: 0.5 }]]),
        }),
      isSale,
    ),
    change('orders', () => [
      { items: some(soldLine) },
      { payment_type: pick(['cash', 'installment']) },
      money(),
      { customer_id: pick(customers).id },
    ]),
    change('invoices', ({ currency }) => [
      { items: some(soldLine) },
      { is_draft: chance(0.4) },
      { invoice_date: date() },
      money(currency),
      invoice(),
      { invoiceable_id: pick(customers).id },
    ]),
    change('invoices', () => [{ is_draft: false, ...delivered() }]),

    on('orders', installment),
    on('invoices', installment, isSale),
    on(
      'invoices',
      sold =>
        send('post', 'installments', ['multi'], { ...payable(sold), payable_id: [sold.id], completed_at: date() }),
      isSale,
    ),
    change('installments', ({ amount }) => [
      { status: 'completed', completed_at: date() },
      { status: 'pending' },
      { amount: amount / 2 },
      { discount: 0.11 },
      { revenue_id: pick([...made.revenues.keys()]) },
    ]),
    on('orders', revenue),
    on('invoices', revenue, isSale),
    () => send('post', 'revenues', [], { ...money(), ...method(), amount: figure(300), paid_at: date() }),
    () =>
      send('post', 'expenses', [], {
        ...money(),
        ...method(),
        amount: figure(300),
        paid_at: date(),
        ...(chance(0.5) && { type: 'supplier_payment', supplier_id: pick(suppliers).id }),
      }),
    ...(['revenues', 'expenses'] as const).flatMap(kind => [
      on(kind, ({ id }) => send('post', kind, [id, 'collect']), isCheck),
      on(
        kind,
        ({ id }) => send('post', kind, ['cancel', id]),
        () => chance(0.1),
      ),
      change(kind, () => [{ amount: figure(100) }, { paid_at: date() }, { method: 'cash' }]),
    ]),

    () => send('post', 'purchaseReturns', [], purchase()),
    change('purchases', ({ currency }) => [
      purchase(),
      { is_draft: chance(0.4) },
      { items: some(boughtLine) },
      money(currency),
    ]),
    on('purchases', ({ id }) =>
      send('post', 'purchases', [id, 'settlement'], { shipping_cost: figure(9), other_cost: figure(9) }),
    ),
    on('purchases', ({ id, total, paid_amount }) =>
      send('post', 'payments', [], {
        type: 'pms_invoices',
        payable_id: id,
        amount: (total - paid_amount) / pick([1, 1, 3]),
        paid_at: date(),
      }),
    ),
    change('payments', ({ amount }) => [{ amount: amount / 2 }, { paid_at: date() }]),
    on(
      'notes',
      ({ id, target_id, items }) =>
        send('post', 'purchases', [], {
          ...purchase(),
          supplier_id: target_id,
          reference_type: modelClass.wsmTransaction,
          reference_id: id,
          items: [{ ...boughtLine(), item_id: items[0].id, quantity: items[0].transaction.quantity }],
        }),
      ({ type }) => type === 'receiving_note',
    ),

    onListed('revenues', ({ id }) => send('post', 'revenues', ['cancel', id])),
    onListed(
      'installments',
      ({ id }) =>
        send(
          'put',
          'installments',
          [id],
          pick<object>([{ confirmed_at: date() }, { status: pick(['pending', 'completed']) }]),
        ),
      ofSomeDocument,
    ),
    onListed('notes', ({ id }) => send('delete', 'notes', [id])),

    on('purchases', noteFor('receiving_note')),
    on('invoices', noteFor('delivery_note'), isSale),
    on('invoices', noteFor('refund_note'), ({ reference_id }) => reference_id),
    () => note('receiving_note', { target_id: pick(suppliers).id }),
    () => note('return_note', { target_id: pick(suppliers).id }),
    () => note(pick(['delivery_note', 'refund_note']), { target_id: pick(customers).id }),
    () => note('transfer_note', { warehouse_id: warehouses[0].id, target_id: warehouses[1].id }),
    change('notes', () => [{ items: noteLines() }, { date: date() }]),
    on('notes', ({ id }) => send('put', 'notes', [id, 'state'], { value: pick(['pending', 'completed']) })),
    () => {
      const amount = figure(500)
      // One entry in five does not balance: its credit is 0.01 above its debit.
      const lines = [
        { account_id: chart.general, debit: amount },
        { account_id: chart.accrued, credit: chance(0.8) ? amount : amount + 0.01 },
      ]
      // The log grows with each request, so the code differs from those of earlier entries in this
      // run.
      return send('post', 'journals', [], {
        code: `M${log.length}-${seed}`,
        date: date(),
        currency: money().currency,
        items: lines,
      })
    },
    ...(['orders', 'invoices', 'installments', 'purchases', 'notes', 'revenues', 'payments'] as const).map(kind =>
      on(
        kind,
        ({ id }) => send('delete', kind, [id]),
        () => chance(0.3),
      ),
    ),
    ...(await buyingOperations(tools)),
    ...sellingOperations(tools),
  ]
  // Half of the seeds do most for debts, and each does much for one app, so that much happens to the same few records.
  const settling = settlingOperations(tools)
  // Twice for odd seeds and eight times for even ones. The copies are the same functions, so they
  // share the counter that numbers the sources of orders.
  for (let times = seed % 2 ? 2 : 8; times; times--) operations.push(...settling)
  const trades = proofs.flatMap(({ trade }) => trade ?? [])
  // With three trades, seed 7 lists the operations of the second one six times and those of the
  // others once. Without any trade the loop does not run.
  for (const [place, trade] of trades.entries()) {
    const own = await trade(tools)
    for (let times = place === seed % trades.length ? 6 : 1; times; times--) operations.push(...own)
  }

  let chosen = operations
  // True for every fourth seed, and set before the first operation runs.
  await here.owner.post('modules/settings', { group: 'pms', key: 'pms_costing_takeover', value: seed % 4 === 0 })
  return {
    here,
    /** Accounts and ids of whoever is kept in another currency than the company. */
    foreign: [...foreign, ...suppliers.flatMap(({ id, currency }) => (currency === base ? [] : id))],
    log,
    counts,
    /** How far back the next operations are dated. */
    dates,
    /** From now on it does only a few kinds of things, so that more happens to the same records. */
    narrow() {
      // Fourteen entries, possibly with repeats. The first two need no record, so `next` still
      // finds something to do if none of the other twelve has one.
      chosen = [pick(creating), pick(creating), ...Array.from({ length: 12 }, () => pick(operations))]
    },
    /** Keeps which records there are, and returns the way back to them. */
    remember() {
      // Copies the entries of each map, not the records. That is enough because `send` replaces a
      // record as a whole.
      const kept = Object.entries(made).map(([kind, records]) => [kind, [...records]] as const)
      // Puts new maps into the same `made`, which the operations hold, so they see the earlier
      // records at once. Each call builds new maps, so the way back can be used again. The log,
      // the counts and the random numbers are not set back.
      return () => kept.forEach(([kind, records]) => Object.assign(made, { [kind]: new Map(records) }))
    },
    async next(): Promise<Answer> {
      // Repeats until an operation has sent something. A refused request is an answer too and ends
      // the loop.
      for (;;) {
        const answer = await pick(chosen)()
        if (answer) return answer
      }
    },
  }
}
