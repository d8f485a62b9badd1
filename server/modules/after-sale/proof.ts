/*
 * Pairs SQL queries for states that must not exist with random actions that could bring them
 * about. `trade` first creates a counter, contracts and repairs as the owner, then returns a list
 * of functions, each of which does one step when it is called. The steps share the contracts from
 * the setup, one running page count, and the invoices in `made`, where a return finds the sale it
 * belongs to. Charges, returns, cancellations and bills for parts thus act on each other's
 * results, which is what the queries are about.
 */
import { contractInvoiceLines } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'
import type { Made } from '../../testing/random-tools'
import { contractsPath, requestsPath } from './access'
import { charges } from './contract-invoices'

/**
 * Each query selects the offenders, so an empty result is the good case. The `coalesce(…, 0)`
 * matters because a sum over no rows is null, and comparing with null would hide an order that
 * moved or billed parts without having any. `is distinct from` likewise counts a missing contract
 * or customer as a difference. For periods, the window takes the furthest end of all earlier ones,
 * not just the previous end: after a start of 5 with 2 months, `charged` is 7, so a start of 6 is
 * reported and one of 7 is not.
 */
export default defineProof<'serviceOrders' | 'repairs'>({
  invariants: {
    'no invoice for maintenance has moved goods, nor has its return': none(sql`
      select invoices.id from invoices join stock_transactions note
        on reference_type = ${modelClass.invoice} and note.reference_id = invoices.id and state <> 'canceled'
      where target_type = 'maintenance'`),
    'the notes of a service order move no more than its confirmed parts': none(sql`
      select note.reference_id, item_id, sum(quantity) from stock_transactions note
      join stock_transaction_items line on transaction_id = note.id
      where reference_type = ${modelClass.afsServiceRequest} and state <> 'canceled'
      group by 1, 2 having sum(quantity) > coalesce((
        select sum(part.quantity) from afs_spare_parts part join afs_repairs repair on repair.id = repair_id
        where service_id = note.reference_id and part.item_id = line.item_id and is_confirmed), 0)`),
    'an invoice charges a service order of its own contract': none(sql`
      select invoices.id from invoices join afs_requests on afs_requests.id = service_order_id
      where targetable_type is distinct from ${modelClass.afsServiceContract}
        or (not is_canceled and targetable_id is distinct from contract_id)`),
    'invoices bill no more parts of a service order than it has handed out, to its customer': none(sql`
      select request.id, line.item_id from invoice_items line join invoices on invoices.id = invoice_id and not is_canceled
        join afs_requests request on request.id = line.service_order_id
      group by 1, 2 having bool_or(customer_id is distinct from serviceable_id) or sum(quantity) > coalesce((
        select sum(moved.quantity) from stock_transaction_items moved join stock_transactions note on note.id = transaction_id
        where reference_type = ${modelClass.afsServiceRequest} and reference_id = request.id and state = 'completed'
          and moved.item_id = line.item_id), 0)`),
    'a line that bills a part of a repair moves nothing': none(sql`
      select line.id from invoice_items line join stock_transaction_items moved on moved.source_line_id = line.id
        join stock_transactions note on note.id = transaction_id and state <> 'canceled'
      where service_order_id is not null and reference_type = ${modelClass.invoice} and reference_id = invoice_id`),
    'no counters of a contract are charged twice': none(sql`
      select targetable_id, service_order_id from invoices
      where ${charges} and targetable_type = ${modelClass.afsServiceContract} and service_order_id is not null
      group by 1, 2 having count(*) > 1`),
    'no period of a contract is charged twice': none(sql`
      select id from (
        select id, service_from, max(service_from + service_months)
          over (partition by targetable_id order by service_from, id rows between unbounded preceding and 1 preceding) as charged
        from invoices where ${charges} and service_months > 0
      ) periods where service_from < charged`),
  },

  paths: { serviceOrders: requestsPath, repairs: `${requestsPath}/repair` },
  // Reads `customers[0]`, `warehouses[0]` and `items[1]` unchecked, so it needs at least one
  // customer, one warehouse and two items.
  async trade({
    owner,
    customers,
    items,
    warehouses,
    made,
    pick,
    chance,
    some,
    figure,
    quantity,
    date,
    money,
    soldLine,
    send,
    on,
  }) {
    const add = async (path: string, body: object): Promise<Made> => (await owner.post(path, body)).body.data
    // Has to exist before the contracts, whose `consumption_costs` are keyed by its id.
    const counter = await add(`${requestsPath}/consumption-costs`, { name: 'Pages' })
    const contracts: Made[] = []
    // The customer's id in the unit code keeps the counters apart, because readings are grouped by
    // item, counter and unit code, and the item is the same in all these contracts.
    for (const { id } of customers)
      contracts.push(
        await add(contractsPath, {
          contractable_id: id,
          coverage_starts_at: '2026-01-01',
          devices: [
            {
              item_id: items[0].id,
              cost: figure(90, 3),
              device_unit_codes: [`P-${id}`],
              consumption_costs: { [counter.id]: { free_amount: 10, cost: figure(2, 3) } },
            },
          ],
        }),
      )
    // Without counters, so that a return can be undone: one is charged as a whole, one for two months.
    const plain: Made[] = []
    // `plain.length` is read before the push, so the units are C-0 and C-1.
    for (const terms of [{ amount_type: 'full' }, { coverage_ends_at: '2026-02-28' }])
      plain.push(
        await add(contractsPath, {
          contractable_id: customers[0].id,
          coverage_starts_at: '2026-01-01',
          ...terms,
          devices: [{ item_id: items[1].id, cost: figure(900), device_unit_codes: [`C-${plain.length}`] }],
        }),
      )
    // Repairs that have handed out parts, so that there is always something to bill.
    for (const { id: serviceable_id } of customers) {
      const { id } = await add(requestsPath, {
        serviceable_id,
        devices: [{ item_id: items[0].id, device_unit_codes: [] }],
      })
      // Only confirmed parts of type 'charged' are offered for billing, so both values are needed
      // here. The quantity of 2 leaves room for several partial bills.
      const part = { quantity: 2, price: 90, is_confirmed: true, confirmation_type: 'charged' }
      await add(`${requestsPath}/repair/${id}`, {
        warehouse_id: warehouses[0].id,
        items: items.map(item => ({ ...part, item_id: item.id })),
      })
      // The order matters, and each action is awaited before the next. Only completed notes count
      // as handed out when parts are billed.
      for (const action of ['order-parts', 'receive-parts']) await add(`${requestsPath}/repair/${id}/${action}`, {})
    }
    // One total for the units of all contracts. It never falls, so a later reading is never below
    // an earlier one, though a unit's count also jumps by what was added for others: 400 for one
    // contract, then 5 more, shows 405 at the next.
    let pages = 0
    // Takes only the first device of a contract. Every call moves `pages` on, even if the request
    // is then refused. A step of 0 repeats the last total, and while that is still 0 the row does
    // not count as a reading.
    const devices = ({ devices: [{ id, item_id, device_unit_codes }] }: Made) => [
      {
        item_id,
        device_unit_codes,
        consumption_costs: [
          {
            unit_code: device_unit_codes[0],
            consumption_id: counter.id,
            contract_device_id: id,
            amount: (pages += pick([0, 5, 400, 900])),
          },
        ],
      },
    ]
    const serve = () => {
      const contract = pick(contracts)
      return send('post', 'serviceOrders', [], {
        serviceable_id: contract.contractable_id,
        contract_id: contract.id,
        devices: devices(contract),
      })
    }
    /** Mostly pays an open invoice of the contract first, because the next one would be refused. */
    const charge = (among: Made[]) => async () => {
      // Fetched anew, because the records kept from the setup know nothing of later invoices and
      // service orders.
      const contract = (await owner.get(`${contractsPath}/${pick(among).id}`)).body.data
      const open = contract.invoices.find(({ status }: Made) => status !== 'paid')
      if (open && chance(0.8))
        return send('post', 'installments', ['multi'], {
          payable_type: modelClass.invoice,
          payable_id: [open.id],
          completed_at: date(),
        })
      // A contract without a service order to charge leaves both ids undefined, and the invoice is
      // still sent.
      const { id, charged_order_id } = contract.invoiceable_service_order ?? {}
      return send('post', 'invoices', [], {
        ...money(),
        invoiceable_id: contract.contractable_id,
        targetable_type: contract.model_name,
        targetable_id: contract.id,
        service_order_id: id,
        charged_order_id,
        charged_months: contract.open_period?.charged_months,
        is_draft: chance(0.1),
        items: contractInvoiceLines(contract, contract.devices, 'Extra cost of'),
      })
    }
    const isCharge = ({ targetable_type }: Made) => targetable_type === modelClass.afsServiceContract
    const isPlain = (sold: Made) => isCharge(sold) && plain.some(({ id }) => id === sold.targetable_id)
    // Turns a test of a sale into one of its return. An invoice whose `reference_id` leads to no
    // known sale is tested as an empty object and does not fit.
    const ofSale = (fits: typeof isCharge) => (back: Made) => fits(made.invoices.get(back.reference_id) ?? {})
    const giveBack = (fits: typeof isCharge) =>
      on(
        'invoices',
        sold => {
          // The new type and reference must follow the spread, or those of the sale would win.
          const type = pick(['bounce_invoice', 'bounce_invoice', 'credit_note_invoice'])
          return send('post', 'invoices', [], { ...sold, type, reference_id: sold.id })
        },
        fits,
      )
    const cancel = (fits: typeof isCharge) => on('invoices', ({ id }) => send('delete', 'invoices', [id]), fits)
    // Mostly with the same two invoices, so that a return is taken back after its period was charged anew.
    const chargeAnew = [charge(plain), charge(plain), giveBack(isPlain), cancel(ofSale(isPlain))]
    // Items are picked independently, so one may occur in several parts, some of them free or
    // unconfirmed. That is why the queries compare sums per item.
    const parts = () =>
      some(() => ({
        item_id: pick(items).id,
        quantity: quantity(),
        price: figure(90, 3),
        is_confirmed: chance(0.8),
        confirmation_type: pick(['charged', 'free']),
      }))
    const bill = async () => {
      const { id } = pick(customers)
      const { data } = (await owner.get(`modules/invoices/parts-to-bill?customer_id=${id}`)).body
      // Half of the picks bill exactly what is left. With 2 left, 0.5 leaves 1.5 for a later bill,
      // while a random quantity may exceed the rest and so tries the limit.
      const parts = data.map(({ service_order_id, item_id, quantity: left }: Made) => ({
        ...soldLine(),
        service_order_id,
        item_id,
        quantity: pick([left, left, 0.5, quantity()]),
      }))
      // An ordinary line joins half of the time, so that one invoice can hold lines that move
      // goods beside lines for parts, which must not. With no parts to bill, `items` may be empty.
      return send('post', 'invoices', [], {
        ...money(),
        invoiceable_id: id,
        warehouse_id: pick(warehouses).id,
        validate_wsm_stock: true,
        is_draft: chance(0.1),
        items: [...parts, ...(chance(0.5) ? [soldLine()] : [])],
      })
    }
    // The path takes the id of the service order, not that of the repair.
    const act = (action: string) => on('repairs', ({ service_id }) => send('post', 'repairs', [service_id, action]))
    return [
      serve,
      serve,
      charge(contracts),
      charge(contracts),
      on('serviceOrders', ({ id, contract_id }) =>
        send('put', 'serviceOrders', [id], { devices: devices(contracts.find(own => own.id === contract_id)!) }),
      ),
      on('serviceOrders', ({ id }) => send('put', 'serviceOrders', [id, 'repaired'], { repaired: chance(0.3) })),
      on('serviceOrders', ({ id }) => send('delete', 'serviceOrders', [id]), () => chance(0.3)), // prettier-ignore
      on('serviceOrders', ({ id, repair }) =>
        send('post', 'repairs', [id], { items: [...(chance(0.7) ? (repair?.items ?? []) : []), ...parts()] }),
      ),
      bill,
      bill,
      bill,
      act('order-parts'),
      act('order-parts'),
      act('receive-parts'),
      on('repairs', ({ last_note_id }) => send('delete', 'notes', [last_note_id]), ({ last_note_id }) => last_note_id), // prettier-ignore
      giveBack(isCharge),
      cancel(sold => isCharge(sold) || ofSale(isCharge)(sold)),
      ...chargeAnew,
      ...chargeAnew,
    ]
  },
})
