/*
 * Builds the operations with which a random trade buys, pays and changes stock, journals and
 * assets. It first creates cost centers and wallets through the API, then returns a list of
 * functions. Small generators above the list draw valid and invalid input, `send` submits it, and
 * `on` runs an operation on a record of a given kind, with an optional condition. Later steps
 * depend on earlier ones through these records: an order leads to receiving notes, and these to
 * invoices or returns.
 */
import { modelClass } from '@contract/models'
import { roundMoney, sumMoney } from '@contract/money'
import { invoiceForPart, linesToReceive } from '@contract/purchases'
import type { Made, Tools } from './random-tools'

/** Further operations of the random trade: buying, paying suppliers, changing values of stock, and assets. */
export const buyingOperations = async (tools: Tools) => {
  const { made, owner, items, warehouses, suppliers, chart } = tools
  const { chance, pick, some, figure, date, quantity, money, method, send, on } = tools
  // `shares` takes centers by index, so there must be at least as many as the longest split has
  // parts, which is three.
  const centers: Made[] = []
  for (const code of ['North', 'South', 'Web'])
    centers.push(await owner.create('modules/ga/cost-centers', { code, name: code, is_primary: false }))
  // The first wallet, the treasury in EGP, is the fallback of `wallet`. The opening balances have
  // three decimals, which JOD has but EGP and USD do not.
  const wallets: Made[] = []
  for (const currency of ['EGP', 'USD', 'JOD'])
    wallets.push(
      await owner.create('modules/common/resources/treasuries', {
        name: currency,
        currency,
        opening_balance: 1000.005,
        opening_balance_date: date(),
      }),
      await owner.create('modules/common/resources/bank-accounts', {
        name: currency,
        branch_name: 'Main',
        account_id: currency,
        iban_code: currency,
        swift_code: currency,
        currency,
        opening_balance: 333.333,
      }),
    )

  const amountOrRate = () => pick([{}, { discount_value: 0.37 }, { percentage_discount: true, discount_value: 7.5 }])
  const line = () => ({
    item_id: pick(items).id,
    quantity: quantity() * 3,
    price: figure(90, 4),
    ...amountOrRate(),
    ...pick([{}, { tax_value: 0.11 }, { percentage_tax: true, tax_value: 14 }]),
    expires_at: pick([null, null, '2031-05-01', '2030-01-31']),
  })
  const document = () => ({
    ...money(),
    ...amountOrRate(),
    supplier_id: pick(suppliers).id,
    start_date: date(),
    items: some(line),
    shipping_cost: figure(30, 3),
    other_cost: pick([0, figure(9)]),
    extra_tax: pick([null, 'services']),
    payment_type: 'cash',
    is_draft: chance(0.1),
    percentage_adv_payment: true,
    adv_payment_value: pick([0, 7]),
  })

  /** Receives a part of what is still missing from an order. */
  const receive = async ({ id, model_name, items: { length } }: Made) => {
    // Read again, because earlier receipts change what is still missing.
    const order = (await owner.get(`modules/pms/purchase-orders/${id}`)).body.data
    // Half of the time a line is received in full, otherwise in part: with 10 missing on an order
    // of 4 lines, 10 / 4 / 2 = 1.25. Several receipts can thus follow on one order.
    const open = linesToReceive<Made>(order).map(({ item, quantity, custom_cost, expires_at }) => ({
      id: item!.id,
      quantity: chance(0.5) ? quantity : roundMoney(quantity / length / 2, 'JOD'),
      custom_cost,
      expires_at,
    }))
    return send('post', 'notes', [], {
      type: 'receiving_note',
      warehouse_id: pick(warehouses).id,
      date: date(),
      items: open,
      reference_type: model_name,
      reference_id: id,
    })
  }

  /** Enters the invoice that the form proposes for a delivery note of an order, usually without changes. */
  const bill = async ({ id, reference_id, items: come }: Made) => {
    const order = (await owner.get(`modules/pms/purchase-orders/${reference_id}`)).body.data
    const goods = come.map((item: Made) => ({ item_id: item.id, quantity: item.transaction.quantity }))
    const { items, terms } = invoiceForPart<Made>(order, goods)
    // The order of the spreads matters: the proposed terms replace the random ones, currency and
    // supplier come from the order, and one time in ten a random shipping cost replaces the one so
    // far. The invoice refers to the note, not to the order.
    return send('post', 'purchases', [], {
      ...document(),
      ...terms,
      currency: order.currency,
      supplier_id: order.supplier_id,
      reference_type: modelClass.wsmTransaction,
      reference_id: id,
      is_draft: false,
      ...(chance(0.1) && { shipping_cost: figure(20) }),
      items: items.map(({ line, terms }) => ({ item_id: line.item_id, ...terms })),
    })
  }

  // `bill` reads the order behind the note, so notes of another origin must not get there.
  const isOfOrder = ({ type, reference_type, billed }: Made) =>
    type === 'receiving_note' && reference_type === modelClass.pmsPurchaseOrder && !billed
  // `more` comes last, so that `bringBack` can replace the random warehouse by that of the
  // original note.
  const note = (type: string, lines: object[], more: object) =>
    send('post', 'notes', [], { type, warehouse_id: pick(warehouses).id, date: date(), items: lines, ...more })
  /** Returns all goods of a note or a part of them. */
  const bringBack = (type: string) => (of: Made) =>
    note(
      type,
      of.items.map(({ id, transaction }: Made) => ({
        id,
        quantity: pick([transaction.quantity, 0.333, 1]),
        expires_at: transaction.expires_at,
      })),
      { related_id: of.id, target_id: of.target_id, warehouse_id: of.warehouse_id },
    )
  let serial = 0
  // One time in twenty the number does not advance and repeats the one before: after S4, a pair is
  // usually S5 and S6, but can be S5 twice, or S4 and S5.
  const numbered = (count: number) => Array.from({ length: count }, () => `S${(serial += chance(0.95) ? 1 : 0)}`)

  // Covers no split, complete ones and sums other than 100: 70 + 15 = 85 and 60 + 60 = 120. The
  // position of a share decides its center.
  const shares = () =>
    pick([[], [100], [33.33, 33.33, 33.34], [70, 15], [60, 60]]).map((percentage, index) => ({
      center_id: centers[index].id,
      percentage,
    }))
  const wallet = (currency?: string) => {
    // Wallets in another currency stay in the list one time in ten. The appended first wallet
    // keeps the list from being empty, as it could be for a currency that is missing or has no
    // wallet.
    const { id, model_name } = pick(wallets.filter(one => one.currency === currency || chance(0.1)).concat(wallets[0]))
    return model_name === modelClass.bankAccount ? { bank_account_id: id } : { treasury_id: id }
  }
  const spent = () => {
    const paid = money()
    const how = { ...method(), ...wallet(paid.currency), paid_at: date() }
    return { ...paid, ...how, amount: figure(99, 3), centralized_costs: shares() }
  }
  // If `pick` returns nothing, the code is undefined, and `moveMoney` still sends its request.
  const codeOf = async (name: string) => {
    const found = await owner.get(`modules/ga/accounts/search?search=${name}&is_branch=true`)
    return pick<Made>(found.body.data)?.code
  }
  const moveMoney = async (name: string) =>
    send('post', pick(['expenses', 'revenues']), [], { ...spent(), ga_account_code: await codeOf(name) })

  // Two debits stand against one credit, their sum. It is formed in EGP or JOD regardless of the
  // currency of the entry, so its rounding can differ from what the debits add up to.
  const journalLines = () => {
    const [first, second] = [figure(300, 3), figure(300, 3)]
    const split = { multi_centers: true, cost_centers: shares().map(pivot => ({ pivot })) }
    return [
      { account_id: chart.general, debit: first, ...split },
      { account_id: chart.otherIncome, debit: second, cost_center_id: pick(centers).id },
      { account_id: chart.accrued, credit: sumMoney([first, second], pick(['EGP', 'JOD'])) },
    ]
  }

  // The path segment is not spelled like the kind. It has to match the one under which the list
  // below creates these entries.
  const entry = (kind: 'depreciations' | 'assetOperations') =>
    kind === 'depreciations' ? 'deprecations' : 'operations'
  const depreciation = () => ({ depreciated_at: date(), amount: figure(120, 3) })
  // Both kinds get the same bodies, so an entry can receive a field meant for the other kind, such
  // as `starts_at` for a depreciation. About four in ten calls delete the entry instead.
  const changeEntry = (kind: 'depreciations' | 'assetOperations') =>
    on(kind, ({ id, asset_id }) =>
      chance(0.4)
        ? send('delete', kind, [asset_id, entry(kind), id])
        : send(
            'put',
            kind,
            [asset_id, entry(kind), id],
            pick([{ amount: figure(200) }, depreciation(), { starts_at: date() }]),
          ),
    )

  // Buying in steps: an order, receipts for it, then an invoice for such a receipt. The second and
  // third step need a record left by the one before.
  const orders = [
    () => send('post', 'purchaseOrders', [], document()),
    on('purchaseOrders', receive, ({ canceled }) => !canceled),
    on('notes', bill, isOfOrder),
  ]
  // The entries are functions, so their random values are drawn anew at each call. The steps of an
  // order stand here three times, which gives them more weight if operations are picked evenly.
  return [
    ...orders,
    ...orders,
    ...orders,
    on('purchaseOrders', ({ id }) => send('put', 'purchaseOrders', [id], pick([document(), { stage: 'arrived' }]))),
    () => send('post', 'purchases', [], document()),
    () => send('post', 'purchaseReturns', [], document()),
    on('purchaseReturns', ({ id }) =>
      send('put', 'purchaseReturns', [id], pick([document(), { is_draft: chance(0.5) }])),
    ),
    on('purchases', ({ id }) =>
      send('post', 'purchases', [id, 'settlement'], { shipping_cost: figure(9, 3), other_cost: 0, currency: 'EGP' }),
    ),

    () => note('opening_stock', [{ id: pick(items).id, quantity: 7, custom_cost: figure(50, 4) }], {}),
    () =>
      note(
        'receiving_note',
        [{ id: pick(items).id, quantity: 2, custom_cost: figure(50), serial_numbers: numbered(2) }],
        {
          target_id: pick(suppliers).id,
        },
      ),
    () => note('transfer_note', [{ id: pick(items).id, quantity: pick([1, 2.5]) }], { target_id: pick(warehouses).id }),
    on('notes', bringBack('return_note'), ({ type }) => type === 'receiving_note'),
    on('notes', bringBack('refund_note'), ({ type }) => type === 'delivery_note'),
    on('notes', ({ id, items: [{ id: item }] }) =>
      send('put', 'notes', [id, 'items', item, 'qty'], { qty: pick([1, 0.5, 4]) }),
    ),
    () =>
      send('post', 'stockRequests', [], {
        from_warehouse_id: warehouses[0].id,
        to_warehouse_id: warehouses[1].id,
        items: [{ item_id: pick(items).id, quantity: pick([1, 3]) }],
      }),
    on('stockRequests', ({ id }) => send('put', 'stockRequests', [id, 'complete'])),

    () => send('post', 'expenses', [], spent()),
    () => send('post', 'revenues', [], spent()),
    () => moveMoney(pick(['EGP', 'USD', 'JOD'])),
    // A customer pays in advance, or gets money back.
    () => moveMoney(pick(['Buyer A', 'Buyer B'])),
    on('expenses', ({ id }) => send('put', 'expenses', [id], pick([spent(), { centralized_costs: shares() }]))),
    () => send('post', 'payments', [], { type: 'none', ...spent() }),
    on('purchases', ({ id, total, paid_amount, currency }) =>
      send('post', 'payments', [], {
        ...wallet(currency),
        ...method(),
        type: 'pms_invoices',
        payable_id: id,
        paid_at: date(),
        amount: pick([0, (total - paid_amount) / 3, total - paid_amount + 0.01]),
      }),
    ),
    () =>
      send('post', 'payments', [], {
        type: 'pms_invoices',
        payable_id: [...made.purchases.keys()].slice(-2),
        amount: 0,
        multi_payment: true,
        paid_at: date(),
      }),

    () => {
      // The size stays the same until a journal is added, so the random figure is what tells the
      // codes of attempts in between apart.
      const head = { code: `B${made.journals.size}-${figure(9, 6)}`, date: date(), currency: money().currency }
      return send('post', 'journals', [], { ...head, items: journalLines() })
    },
    on('journals', ({ id }) => send('put', 'journals', [id], pick([{ items: journalLines() }, { date: date() }]))),

    () =>
      send('post', 'assets', [], {
        name: 'Van',
        price: figure(900, 3),
        purchase_date: date(),
        salvage_amount: pick([0, 10]),
        cash_account_id: pick([null, chart.accrued]),
      }),
    on('assets', ({ id }) => send('post', 'depreciations', [id, 'deprecations'], depreciation())),
    on('assets', ({ id }) => send('post', 'depreciations', [id, 'deprecations'], depreciation())),
    on('assets', ({ id }) =>
      send('post', 'assetOperations', [id, 'operations'], {
        type: pick(['reevaluate', 'reevaluate', 'sell', 'write_off']),
        starts_at: date(),
        amount: figure(900, 3),
        account_code: '1230',
      }),
    ),
    changeEntry('depreciations'),
    changeEntry('assetOperations'),
    on('assets', ({ id }) => send('put', 'assets', [id], pick([{ price: figure(900) }, { purchase_date: date() }]))),

    ...(['purchaseOrders', 'purchaseReturns', 'expenses', 'journals', 'assets'] as const).map(kind =>
      on(
        kind,
        ({ id }) => send('delete', kind, [id]),
        () => chance(0.3),
      ),
    ),
  ]
}
