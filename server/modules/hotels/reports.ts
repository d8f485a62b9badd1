import type { ConfirmationStatus, MealPlan } from '@contract/hotels'
import { modelClass } from '@contract/models'
import { and, eq, sql, type SQL } from 'drizzle-orm'
import { asMonth } from '../../core/periods'
import { forbidden } from '../../core/refusal'
import { figures, report, type ReportScope } from '../../core/report'
import { orThisYear, overThisMonth } from '../../core/report-scope'
import { say } from '../../core/texts'
import { ofOpenableCustomers } from '../customers'
import { customerContacts, customers } from '../customers/tables'
import { payments, sales } from '../sales'
import { salesOrders } from '../sales/tables'
import { holding } from './free'
import { path as app } from './hotels'
import { hotels, packages, rooms, stays, trips } from './tables'
import { texts } from './texts'

const path = `${app}/reports`
const can = 'hms_view_reports'

/** Whoever may read these reports sees the records of all members. */
const ofAll = (scope: ReportScope) => scope.asking({}, [can])

/** Only orders for packages. */
const ofPackages = (scope: ReportScope) => scope.asking({ saleable_type: modelClass.hmsReservation }, [can])

const made = (scope: ReportScope, table: typeof packages | typeof stays) =>
  sql`${scope.company(table)} and ${scope.member(table.member_id)} and ${scope.filtered(table)}
    and ${scope.during(table.created_at)}`

interface Parts {
  is_hotel_reservation: boolean
  is_transportation_reservation: boolean
  is_internal_trips_reservation: boolean
  hotel_reservation_status: ConfirmationStatus
  transportation_reservation_status: ConfirmationStatus
  total: number
}

interface Sales {
  total_sales: number
  total_tax: number
  total_due: number
  total_costs: number
  total_extra_costs: number
  collection: number
}

export const overview = figures(
  `${path}/overview`,
  async asked => {
    const scope = ofAll(asked)
    const orders = ofPackages(scope)
    const [month, thisMonth] = [overThisMonth(orders), sql`'MM-DD'`]
    const [sold, sells, paid] = [sales(orders), sales(month), payments(month, { completed: true })]
    const counts = await scope.row(sql<{ hotels: number; rooms: number; stays: number }>`
      select (select count(*) from ${hotels}) as hotels, (select count(*) from ${rooms}) as rooms,
        (select count(*) from ${stays} where ${made(scope, stays)}) as stays`)
    const { collection, ...totalSales } = await scope.row(sql<Sales>`
      select coalesce(sum(${sold.sales} - ${sold.returned}), 0) as total_sales, coalesce(sum(${sold.tax} - ${sold.returned_tax}), 0) as total_tax,
        coalesce(sum(${sold.due}), 0) as total_due, coalesce(sum(${sold.cost} - ${salesOrders.extra_cost}), 0) as total_costs,
        coalesce(sum(${salesOrders.extra_cost}), 0) as total_extra_costs, coalesce(sum(${sold.collection}), 0) as collection
      from ${sold} join ${salesOrders} on ${salesOrders.id} = ${sold.order_id}`)
    return {
      hotels: counts.hotels,
      hotelRooms: counts.rooms,
      hotelRoomsReservations: counts.stays,
      reservations: await scope.rows(sql<Parts>`
        select ${packages.is_hotel_reservation}, ${packages.is_transportation_reservation},
          ${packages.is_internal_trips_reservation}, ${packages.hotel_reservation_status},
          ${packages.transportation_reservation_status}, count(*) as total
        from ${packages} where ${made(scope, packages)} group by 1, 2, 3, 4, 5`),
      reservationTrips: await scope.rows(sql<{ status: ConfirmationStatus; total: number }>`
        select ${trips.status}, count(*) as total from ${trips} join ${packages} on ${packages.id} = ${trips.reservation_id}
        where ${packages.is_internal_trips_reservation} and ${scope.member(packages.member_id)}
          and ${scope.filtered(packages)} and ${scope.during(trips.created_at)} group by 1`),
      monthlySales: await scope.rows(sql<{ create_day: string; amount: number }>`
        select to_char(${sells.day}, ${thisMonth}) as create_day, sum(${sells.sales} - ${sells.returned}) as amount from ${sells} group by 1 order by 1`),
      monthlyCollection: await scope.rows(sql<{ create_day: string; amount: number }>`
        select to_char(${paid.day}, ${thisMonth}) as create_day, sum(${paid.collection}) as amount from ${paid} group by 1 order by 1`),
      totalSales,
      totalCollection: { amount: collection },
    }
  },
  { can },
)

/** The order of each package, whoever made it and whenever that was. */
const orderOf = (scope: ReportScope) =>
  sales(
    ofPackages(scope).asking({
      records_access_type: undefined,
      member_ids: undefined,
      member_id: undefined,
      team_id: undefined,
      customer_id: undefined,
    }),
    { anyPeriod: true },
  )

const packageOrder = { sort: ['id'], ungrouped: true, filled: true } as const

const ofCustomer = (scope: ReportScope) => scope.chosen(packages.customer_id)

interface PackageFigures {
  id: number
  created_at: string
  rooms_no: number | null
  adults_no: number | null
  child_no: number | null
  nights_no: number | null
  arrives_at: string | null
}

const figuresOfPackage = sql`${packages.id}, ${packages.created_at}, ${packages.rooms_no}, ${packages.adults_no},
  ${packages.child_no}, ${packages.nights_no}, ${packages.arrives_at}`

interface SoldPackage extends PackageFigures {
  client_name: string
  phone_number: string | null
  hotel_name: string | null
  departures_at: string | null
  room_type: string | null
  meal_plan: MealPlan
  hotel_reservation_status: ConfirmationStatus
  notes: string | null
  payment_total: number
  paid_amount: number
  due_amount: number
}

/** Whoever may not open a customer does not learn his phone number here either. */
const shownContact = ({ context }: ReportScope) =>
  and(
    eq(customerContacts.customer_id, packages.customer_id),
    customerContacts.is_primary,
    ofOpenableCustomers(context, customerContacts.customer_id),
  )

export const ofReservations = report(
  `${path}/reservations`,
  asked => {
    const scope = ofAll(asked)
    const order = orderOf(scope)
    return sql<SoldPackage>`
      select ${figuresOfPackage}, ${customers.company_name} as client_name,
        (select ${customerContacts.contact_phone} ->> 'value' from ${customerContacts}
          where ${shownContact(scope)} limit 1) as phone_number,
        ${hotels.name} as hotel_name, ${packages.departures_at}, ${packages.room_type}, ${packages.meal_plan},
        ${packages.hotel_reservation_status}, ${packages.notes}, coalesce(${order.sales} - ${order.returned}, 0) as payment_total,
        coalesce(${order.paid}, 0) as paid_amount, coalesce(${order.due}, 0) as due_amount
      from ${packages} left join ${customers} on ${customers.id} = ${packages.customer_id}
        left join ${hotels} on ${hotels.id} = ${packages.hotel_id}
        left join ${order} on ${order.order_id} = ${packages.sales_order_id}
      where ${made(scope, packages)} and ${ofCustomer(scope)}`
  },
  {
    can,
    ...packageOrder,
    counts: asked => sql`select from ${packages} where ${made(ofAll(asked), packages)} and ${ofCustomer(ofAll(asked))}`,
  },
)

interface EarningPackage extends PackageFigures {
  customer: { company_name: string }
  hotel: { name: string } | null
  sales_order: { sales: number; tax: number; costs: number } | null
}

const orNone = (id: SQL, record: SQL) => sql`case when ${id} is not null then json_build_object(${record}) end`

export const ofProfit = report(
  `${path}/reservations-profit`,
  asked => {
    if (!asked.context.can(can)) throw forbidden()
    const scope = ofAll(asked)
    const order = orderOf(scope)
    return sql<EarningPackage>`
      select ${figuresOfPackage}, json_build_object('company_name', ${customers.company_name}) as customer,
        ${orNone(sql`${hotels.id}`, sql`'name', ${hotels.name}`)} as hotel,
        ${orNone(order.order_id, sql`'sales', ${order.sales} - ${order.returned}, 'tax', ${order.tax} - ${order.returned_tax}, 'costs', ${order.cost}`)} as sales_order
      from ${packages} left join ${customers} on ${customers.id} = ${packages.customer_id}
        left join ${hotels} on ${hotels.id} = ${packages.hotel_id}
        left join ${order} on ${order.order_id} = ${packages.sales_order_id}
      where ${made(scope, packages)}`
  },
  {
    can: 'hms_view_profit_reports',
    ...packageOrder,
    counts: asked => sql`select from ${packages} where ${made(ofAll(asked), packages)}`,
  },
)

interface OfMonth {
  agency: string | null
  create_month: string
  amount: number
}

/** Grouped by the agency that brought the customer. */
export const byAgency = figures(
  `${path}/marketing-agency-sales`,
  async scope => {
    const orders = orThisYear(ofPackages(scope))
    const [sold, paid] = [sales(orders), payments(orders, { completed: true })]
    const byMonth = (month: SQL, agency: SQL, amount: SQL, from: SQL) =>
      scope.grouped(
        sql<OfMonth>`select ${agency} as agency, ${month} as create_month, sum(${amount}) as amount
          from ${from} group by 1, 2 order by 1, 2`,
        'agency',
      )
    return {
      sales: await byMonth(sold.month, sold.marketing_provider, sql`${sold.sales} - ${sold.returned}`, sold),
      collection: await byMonth(paid.month, paid.marketing_provider, paid.collection, paid),
    }
  },
  { can },
)

interface Occupied {
  company: string
  /** A day of the requested month. */
  starts_at: string
  total_nights: number
  total_reservations: number
}

/** The nights of stays within a month, grouped by the company of their package. */
export const ofMonthlyRooms = figures(
  `${path}/monthly-room-reservations`,
  async asked => {
    const scope = ofAll(asked)
    const { context } = scope
    const [first, last] = asMonth(context.query.month, context) ?? asMonth(new Date().toISOString(), context)!
    const company = sql`coalesce(${customers.company_name}, ${say(context.locale, texts.without_package)})`
    return scope.grouped(
      sql<Occupied>`
        select company, starts_at, ends_at - starts_at as total_nights, count(*) as total_reservations from (
          select ${company} as company, greatest(${stays.starts_at}, ${first}::date) as starts_at,
            least(${stays.ends_at}, ${last}::date + 1) as ends_at
          from ${stays} left join ${packages} on ${packages.id} = ${stays.reservation_id}
            left join ${customers} on ${customers.id} = ${packages.customer_id}
          where ${scope.company(stays)} and ${scope.member(stays.member_id)} and ${scope.filtered(stays)}
            and ${stays.starts_at} <= ${last}::date and ${stays.ends_at} > ${first}::date and ${holding} and ${ofCustomer(scope)}
        ) stay group by 1, 2, 3 order by 1, 2, 3`,
      'company',
    )
  },
  { can },
)

interface Installment {
  id: number
  amount: number
  status: 'pending' | 'completed'
  pay_at: string
  payable: { customer_id: number; payment_type: 'cash' | 'installment' }
  customer_id: number
  company_name: string
}

export const ofDuePayments = report(
  `${path}/client-due-payments`,
  asked => {
    // This part needs the rights of the CRM.
    const scope = asked.asking({ saleable_type: modelClass.hmsReservation }, ['crm_view_others_reports'])
    const part = payments(scope)
    const { payment_status } = scope.context.query
    const asksFor = ['pending', 'completed'].includes(payment_status)
      ? sql`${part.status} = ${payment_status}`
      : sql`true`
    return sql<Installment>`
      select ${part.payment_id} as id, ${part.amount}, ${part.status}, ${part.pay_at}, ${part.customer_id},
        ${part.customer_name} as company_name,
        json_build_object('customer_id', ${part.customer_id}, 'payment_type', ${part.payment_type}) as payable
      from ${part} where ${asksFor}`
  },
  {
    can: 'crm_view_reports',
    sort: ['company_name', 'customer_id', 'pay_at', 'id'],
    ascending: true,
    ungrouped: true,
    rows: 'records',
    extra: (_scope, rows) => ({
      customers: [...new Map(rows.map(row => [row.customer_id, row])).values()].map(
        ({ customer_id, company_name }) => ({
          id: customer_id,
          company_name,
        }),
      ),
    }),
  },
)
