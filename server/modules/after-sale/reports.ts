import type { serviceTypes } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { decimalsOf } from '@contract/money'
import { and, isNull, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import { nearEnough } from '../../core/places'
import { asId, asIds } from '../../core/query'
import { idsOf, one } from '../../core/record'
import { figures, report, type ReportScope } from '../../core/report'
import { overThisMonth } from '../../core/report-scope'
import { anywhere } from '../../core/search'
import { baseCurrency } from '../common/exchange-rates'
import { byCustomerPhone } from '../customers'
import { customers } from '../customers/tables'
import { due, inBase, invoicedLines, isSale, paid } from '../invoices'
import { invoices } from '../invoices/tables'
import { shortItem } from '../items'
import { stockMovements, stockTransactions } from '../stock/tables'
import { shortMember } from '../team/members'
import { base } from './access'
import { invoicesOf } from './contract-invoices'
import { requestRecord } from './request-record'
import {
  contractDevices,
  repairs,
  requestDevices,
  serviceContracts,
  serviceRequests,
  spareParts,
  type RepairRow,
} from './tables'
import { isDelayed } from './waiting'

// The reports of the app.

const path = `${base}/reports`
const can = 'afs_view_reports'

/** SQL that rounds amounts in the company's currency. */
const rounding = async ({ context }: ReportScope) => {
  const decimals = sql.raw(String(decimalsOf(await baseCurrency(context))))
  return (amount: SQLWrapper) => sql<number>`round(${amount}, ${decimals})`
}

/** An order belongs to the member who serves it, or to the one who took it while nobody serves it. */
const seenOrders = (scope: ReportScope) =>
  and(
    scope.company(serviceRequests),
    scope.member(sql`coalesce(${serviceRequests.representative_id}, ${serviceRequests.member_id})`),
    scope.filtered(serviceRequests),
  )!

const seenAgreements = (scope: ReportScope) =>
  and(
    scope.company(serviceContracts),
    scope.member(serviceContracts.representative_id),
    scope.filtered(serviceContracts),
  )!

/** Contracts that were in force on at least one day of the period. */
const inForce = (
  scope: ReportScope,
) => sql`(${seenAgreements(scope)} and ${scope.until(serviceContracts.coverage_starts_at)}
  and (${isNull(serviceContracts.coverage_ends_at)} or not ${scope.before(serviceContracts.coverage_ends_at)}))`

const ofCustomer = (scope: ReportScope, customer: PgColumn) => {
  const { customer_name, client_name } = scope.context.query
  const named = scope.containing([customers.company_name], 'customer_name', 'client_name')
  return customer_name || client_name ? sql`${customer} in (select id from ${customers} where ${named})` : sql`true`
}

const chosenItems = ({ context }: ReportScope) => asIds(context.query.item_id)

const ofItems = (scope: ReportScope, column: SQLWrapper) => {
  const chosen = chosenItems(scope)
  return chosen.length ? sql`${column} in ${chosen}` : sql`true`
}

const ofContract = ({ context: { query } }: ReportScope, column: SQLWrapper) =>
  query.contract_id ? sql`${column} = ${asId(query.contract_id) ?? 0}` : sql`true`

/** If the report is limited to some items, only the share of a repair's parts that went into such devices counts. */
const shareOfParts = (scope: ReportScope, item: SQL, order: SQLWrapper) =>
  chosenItems(scope).length
    ? sql`coalesce((
        select sum(part.quantity) filter (where ${ofItems(scope, sql`device.item_id`)}) / nullif(sum(part.quantity), 0)
        from ${repairs} join ${spareParts} part on repair_id = ${repairs.id} and part.item_id = ${item}
        left join ${requestDevices} device on device.id = service_device_id
        where service_id = ${order}), 0)`
    : sql`1`

/** The cost of spare parts: the value with which they left the stock, minus the value of those that came back. */
const partsCost = (scope: ReportScope, where: SQL) => {
  const { first, last } = scope.days
  const share = shareOfParts(scope, sql`movement.item_id`, serviceRequests.id)
  return sql`(
    select ${serviceRequests.contract_id}, ${serviceRequests.serviceable_id} as client_id, -movement.value * ${share} as cost
    from ${stockTransactions} delivery join ${serviceRequests} on ${serviceRequests.id} = delivery.reference_id
    join ${stockTransactions} note on coalesce(note.related_id, note.id) = delivery.id
    join ${stockMovements} movement on movement.transaction_id = note.id
    where delivery.reference_type = ${modelClass.afsServiceRequest} and ${where}
      and ${first ? sql`movement.day >= ${first}::date` : sql`true`} and ${last ? sql`movement.day <= ${last}::date` : sql`true`}
  ) parts`
}

/** The months that a contract covers. A begun month counts as a whole one. A contract without an end counts until today. */
const months = sql`(case when amount_type = 'full' then 1 else (
  select greatest(0, extract(year from term) * 12 + extract(month from term) + (extract(day from term) > 0)::int)
  from (select age(coalesce(coverage_ends_at, current_date) + 1, coverage_starts_at) as term) covered) end)`

interface ContractFigures {
  id: number
  services_count: number
  visit_services_count: number
  payment_cost: number
}

export const contracts = report(
  `${path}/contracts`,
  scope => {
    // With a lateral join, the database reads the orders only for the contracts on the page, and not to count contracts.
    const orders = sql`(
      select count(*) as services_count, count(*) filter (where repair_type = 'client_visit') as visit_services_count
      from ${serviceRequests} left join ${repairs} on service_id = ${serviceRequests.id}
      where ${serviceRequests.contract_id} = ${serviceContracts.id} and ${scope.during(serviceRequests.created_at)})`
    return sql<ContractFigures>`
    select ${serviceContracts.id}, services_count, visit_services_count, round(${months} * coalesce((
        select sum(cost * jsonb_array_length(device_unit_codes)) from ${contractDevices}
        where contract_id = ${serviceContracts.id}), 0), 2) as payment_cost
    from ${serviceContracts} left join lateral ${orders} orders on true
    where ${inForce(scope)} and ${ofCustomer(scope, serviceContracts.contractable_id)} and ${ofContract(scope, serviceContracts.id)}
      and ${
        chosenItems(scope).length
          ? sql`${serviceContracts.id} in (select contract_id from ${contractDevices} where ${ofItems(scope, contractDevices.item_id)})`
          : sql`true`
      }`
  },
  {
    can,
    sort: ['id'],
    ungrouped: true,
    filled: true,
    rows: 'contracts',
    async extra(scope, rows) {
      const ids = idsOf(rows) as number[]
      const whole = scope.asking({ item_id: undefined })
      const rounded = await rounding(scope)
      const balance = (amount: SQL<number>) => rounded(sql`sum(${inBase(amount)})`)
      return {
        repairItemsCosts: await scope.keyed(
          sql<{ contract_id: number; total_amount: number }>`
            select contract_id, ${rounded(sql`sum(cost)`)} as total_amount
            from ${partsCost(whole, among(serviceRequests.contract_id, ids))} group by 1`,
          'contract_id',
        ),
        payments: await scope.rows(sql<{ dateable_id: number; state: 'completed' | 'pending'; total_amount: number }>`
          select dateable_id, state, total_amount from (
            select targetable_id as dateable_id, ${balance(paid)} as completed, ${balance(due)} as pending from ${invoices}
            where ${invoicesOf(ids)} and ${isSale} and ${scope.during(invoices.invoice_date)} group by 1
          ) invoiced, lateral (values ('completed', completed), ('pending', pending)) balance (state, total_amount)`),
      }
    },
  },
)

export const spareItems = report(
  `${path}/spare-items`,
  scope => sql<{
    id: number
    item_id: number
    quantity: number
    price: number
    repair: { service_id: number; contract: { id: number } | null; created_at: string }
  }>`
    select ${spareParts.id}, ${spareParts.item_id}, ${spareParts.quantity}, ${spareParts.price}, jsonb_build_object(
      'service_id', service_id, 'created_at', ${repairs.created_at},
      'contract', case when contract_id is not null then jsonb_build_object('id', contract_id) end) as repair
    from ${spareParts} join ${repairs} on ${repairs.id} = repair_id join ${serviceRequests} on ${serviceRequests.id} = service_id
    where ${seenOrders(scope)} and ${scope.during(repairs.created_at)} and ${ofItems(scope, spareParts.item_id)}
      and ${ofCustomer(scope, serviceRequests.serviceable_id)} and ${ofContract(scope, serviceRequests.contract_id)}`,
  { can, sort: ['id'], ungrouped: true, filled: true, fields: { item: one('item_id', () => shortItem) } },
)

interface Traded {
  total_sales: number
  total_cost: number
}

/** The invoice of a contract counts for the member who looks after the contract, whoever entered the invoice. */
const representative = sql`coalesce((
  select agreement.representative_id from ${invoices} sale
  join ${serviceContracts} agreement on agreement.id = sale.targetable_id
  where sale.id = coalesce(${invoices.reference_id}, ${invoices.id})
    and sale.targetable_type = ${modelClass.afsServiceContract}), ${invoices.member_id})`

/**
 * Sales and costs without tax. Maintenance costs only its spare parts: the devices on its invoices were sold before. An
 * invoice that bills such parts adds no cost.
 */
export const clientSales = figures(
  `${path}/client-sales`,
  async asked => {
    const { query } = asked.context
    const scope = asked.asking({ client_name: query.customer_name, customer_name: undefined, branch_id: 'all' })
    const line = invoicedLines(scope, { member: representative })
    const costed = sql`(case when ${line.is_sale} and ${line.service_order_id} is not null
      then 1 - ${shareOfParts(scope, line.item_id, line.service_order_id)} else 1 end)`
    const rounded = await rounding(scope)
    const sum = (column: string, kind: string, isSold: boolean) =>
      sql`coalesce(sum(traded.${sql.identifier(column)}) filter (where kind = ${kind} and is_sale = ${isSold}), 0)`
    const { data, ...paginator } = await scope.page(
      sql<
        { client_id: number; client_name: string } & Record<
          `${'sold' | 'back' | 'served' | 'refunded'}_${'sales' | 'cost'}`,
          number
        >
      >`
        select client_id, ${customers.company_name} as client_name,
          ${sum('net', 'sales', true)} as sold_sales, ${rounded(sum('cost', 'sales', true))} as sold_cost,
          ${sum('net', 'sales', false)} as back_sales, ${rounded(sum('cost', 'sales', false))} as back_cost,
          ${sum('net', 'maintenance', true)} as served_sales, ${rounded(sum('cost', 'parts', true))} as served_cost,
          ${sum('net', 'maintenance', false)} as refunded_sales, 0 as refunded_cost
        from (
          select ${line.customer_id} as client_id, document.target_type as kind, ${line.is_sale}, ${line.net_moved} as net,
            ${line.cost_moved} * ${costed} as cost
          from ${line} join ${invoices} document on document.id = ${line.invoice_id}
          left join ${invoices} sale on sale.id = document.reference_id
          where ${line.customer_id} is not null and ${
            query.contract_id
              ? sql`coalesce(sale.targetable_type, document.targetable_type) = ${modelClass.afsServiceContract}
                  and ${ofContract(scope, sql`coalesce(sale.targetable_id, document.targetable_id)`)}`
              : sql`true`
          }
          union all
          select client_id, 'parts', true, 0, cost from ${partsCost(
            scope,
            and(
              seenOrders(scope),
              ofCustomer(scope, serviceRequests.serviceable_id),
              ofContract(scope, serviceRequests.contract_id),
            )!,
          )}
        ) traded join ${customers} on ${customers.id} = client_id group by 1, 2`,
      { sort: ['client_name', 'client_id'], ascending: true },
    )
    const by = (kind: 'back' | 'served' | 'refunded') =>
      Object.fromEntries(
        data.map((row): [number, Traded] => [
          row.client_id,
          { total_sales: row[`${kind}_sales`], total_cost: row[`${kind}_cost`] },
        ]),
      )
    return {
      salesInvoices: {
        data: data.map(({ client_id, client_name, sold_sales, sold_cost }) => ({
          client_id,
          client_name,
          total_sales: sold_sales,
          total_cost: sold_cost,
        })),
        ...paginator,
      },
      bounces: by('back'),
      salesMaintenanceInvoices: by('served'),
      bouncesMaintenance: by('refunded'),
    }
  },
  { can },
)

const ordersFrom = (scope: ReportScope, where?: SQL) => sql`
  from ${serviceRequests} left join ${repairs} on service_id = ${serviceRequests.id}
  where ${and(seenOrders(scope), scope.during(serviceRequests.created_at), where)}`

interface OrderRow {
  id: number
  created_at: string
  updated_at: string
  contract_id: number | null
}
const orderColumns = sql`${serviceRequests.id}, ${serviceRequests.created_at}, ${serviceRequests.updated_at}, contract_id`

const newestFirst = { can, sort: ['id'], filled: true } as const

export const repairDistance = report(
  `${path}/repair-distance`,
  scope => sql<
    OrderRow & {
      member_id: number | null
      representative_id: number | null
      repair_type: RepairRow['repair_type'] | null
      repair: { distance: number | null } | null
    }
  >`
    select ${orderColumns}, member_id, representative_id, repair_type,
      case when service_id is not null then jsonb_build_object('distance', distance) end as repair ${ordersFrom(scope)}`,
  {
    ...newestFirst,
    sort: ['id'],
    ungrouped: true,
    fields: {
      creator: one('member_id', () => shortMember),
      representative: one('representative_id', () => shortMember),
    },
    extra: () => ({ distance_limit: nearEnough }),
  },
)

const withDevice = ({ context: { query } }: ReportScope) =>
  query.device_code
    ? sql`${serviceRequests.id} in (
        select request_id from ${requestDevices} where device_unit_codes::text ilike ${anywhere(String(query.device_code).trim())})`
    : undefined

const history = <Path extends string>(name: Path, where: (scope: ReportScope) => SQL | undefined) =>
  report(`${path}/${name}`, scope => sql<OrderRow>`select ${orderColumns} ${ordersFrom(scope, where(scope))}`, {
    ...newestFirst,
    sort: ['id'],
    fields: { devices: requestRecord.fields.devices },
  })

export const clientHistory = history('client_history', scope =>
  and(
    ofCustomer(scope, serviceRequests.serviceable_id),
    byCustomerPhone(serviceRequests.serviceable_id)(scope.context.query.phone_number, scope.context),
    withDevice(scope),
  ),
)
export const deviceHistory = history('device_history', withDevice)
export const techHistory = history('tech_history', scope =>
  and(
    chosenItems(scope).length
      ? sql`${serviceRequests.id} in (select request_id from ${requestDevices} where ${ofItems(scope, requestDevices.item_id)})`
      : undefined,
    scope.chosen(serviceRequests.warranty_type),
    scope.chosen(serviceRequests.location_type),
  ),
)

type Status = 'unassigned' | 'assigned' | 'marked_as_unrepaired' | 'marked_as_repaired'
type PerDay = { creation_date: string; total: number }

/** The status of a service order. A finished repair is "unrepaired" until it is confirmed. */
const status = sql`(case when repaired then 'marked_as_repaired' when repaired_at is not null then 'marked_as_unrepaired'
  when representative_id is not null then 'assigned' else 'unassigned' end)`

export const dashboard = figures(
  `${path}/dashboard`,
  async scope => {
    const withRepairs = sql`${serviceRequests} left join ${repairs} on service_id = ${serviceRequests.id}`
    const made = and(seenOrders(scope), scope.during(serviceRequests.created_at))!
    const month = overThisMonth(scope)
    const perDay = (column: PgColumn) =>
      scope.rows(sql<PerDay>`
        select ${scope.local(column)}::date as creation_date, count(*) as total from ${withRepairs}
        where ${seenOrders(month)} and ${month.during(column)} group by 1 order by 1`)
    const rounded = await rounding(scope)
    const totals = await scope.row(sql<
      Record<'totalContracts' | 'totalRequests' | 'delayedRequests' | 'laborCost' | 'sparePartsCost', number>
    >`
      select (select count(*) from ${serviceContracts} where ${inForce(scope)}) as "totalContracts",
        (select count(*) from ${serviceRequests} where ${made}) as "totalRequests",
        (select count(*) from ${serviceRequests} where ${made} and ${isDelayed(scope.context)}) as "delayedRequests",
        (select coalesce(sum(labor_cost), 0) from ${withRepairs}
          where ${seenOrders(scope)} and ${scope.during(repairs.created_at)}) as "laborCost",
        (select coalesce(${rounded(sql`sum(cost)`)}, 0) from ${partsCost(scope, seenOrders(scope))}) as "sparePartsCost"`)
    const { laborCost, sparePartsCost, ...counts } = totals
    return {
      ...counts,
      repairCosts: { laborCost, sparePartsCost },
      repairStatuses: await scope.rows(sql<{ statusName: Status; total: number }>`
        select ${status} as "statusName", count(*) as total from ${withRepairs} where ${made} group by 1 order by 1`),
      repairTypes: await scope.rows(sql<{ repair_type: string; total: number }>`
        select repair_type, count(*) as total from ${withRepairs}
        where ${made} and repair_type is not null group by 1 order by 1`),
      visitTypes: await scope.rows(sql<{ visit_type: (typeof serviceTypes)[number]; total: number }>`
        select type as visit_type, count(*) as total from ${withRepairs}
        where ${made} and repair_type = 'client_visit' group by 1 order by 1`),
      requestsDates: await perDay(serviceRequests.created_at),
      repairsDates: await perDay(repairs.repaired_at),
    }
  },
  { can },
)
