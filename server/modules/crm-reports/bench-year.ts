/*
 * Builds the SQL statements that fill a company with a year of records for measuring the reports.
 * Nothing is run here: yearOf returns a list whose order matters, since later statements read the
 * ids and values that earlier ones stored. Values come from remainders of running numbers and ids,
 * not from chance, and dates count from the current time. The rows go straight into the tables, so
 * the statements also write the sums and links that belong together, such as the first and last
 * call of a customer.
 */
import { modelClass } from '@contract/models'
import { sql, type SQL } from 'drizzle-orm'

/**
 * Scheduled payments store this as the type of their payable, whose id is then the id of the
 * order.
 */
const order = modelClass.salesOrder

/**
 * Arrays start at 1 in Postgres: with three values, number 4 gives 1 + 4 % 3 = 2, the second
 * value. The number is raw SQL, so a sum needs its own parentheses, or `%` would apply to its last
 * part only.
 */
const inTurn = (number: string, values: unknown[], type = 'text') =>
  sql`(${sql.param(values)}::${sql.raw(type)}[])[1 + ${sql.raw(number)} % ${values.length}::int]`
/** Picks one of the last `count` records of a table. */
const oneOf = (table: string, count: number, number = 'n') =>
  sql.raw(`(select max(id) from ${table}) - (${number}) % ${count}`)
/**
 * The query around it must have a source named n. For n = 3, `Area ` becomes "Area 3" in both
 * languages.
 */
const named = (word: string) => sql`jsonb_build_object('en', ${word}::text || n, 'ar', ${word}::text || n)`
/**
 * `%` and `*` are worked out from left to right before the minus: n = 725 gives 725 % 360 = 5, so
 * five days ago. Dates thus lie 0 to 359 days back.
 */
const inTheYear = (number: string) => sql.raw(`now() - ${number} % 360 * interval '1 day'`)

/**
 * Items need the categories before them. The last statement gives each expense category a child;
 * it sees only the rows from before it began, so the new children get none themselves.
 */
const catalogues = [
  sql`insert into areas (name, country_code) select ${named('Area ')}, 'EG' from generate_series(1, 50) n`,
  sql`insert into item_categories (name) select ${named('Category ')} from generate_series(1, 20) n`,
  sql`insert into items (name, price, cost, category_id)
    select 'Item ' || n, 100, 60, ${oneOf('item_categories', 20)} from generate_series(1, 1000) n`,
  sql`insert into tags (name) select 'Tag ' || n from generate_series(1, 20) n`,
  sql`insert into expense_categories (name) select 'Expense ' || n from generate_series(1, 10) n`,
  sql`insert into expense_categories (name, parent_id) select 'Kind ' || id, id from expense_categories`,
]

/**
 * `someone` is SQL that may use n, because both the customers and the leads select from a series
 * of that name.
 */
const customersAndLeads = (someone: SQL) => {
  // Fills three columns at once, in the order referral, marketing_provider, campaign_name. 4, 7
  // and 11 share no divisor, so all 308 combinations occur.
  const source = sql`${inTurn('n', ['Google', 'Email', 'Facebook', 'Call'])}, 'Agency ' || n % 7, 'Campaign ' || n % 11`
  // Contacts and tags select from the customers, which therefore come first. Only even ids get a
  // tag, and the choice is among 19 of the 20: an even id has an even remainder by 20, so half of
  // the tags would never be used.
  return [
    sql`insert into customers (company_name, country_code, area_id, member_id, referral, marketing_provider,
        campaign_name, cost, class, location, created_at)
      select 'Company ' || n, ${inTurn('n', ['EG', 'SA', 'JO'])}, ${oneOf('areas', 50)}, ${someone}, ${source}, 10,
        ${inTurn('n', ['A', 'B', 'C'])}, '30.04,31.23', ${inTheYear('n')}
      from generate_series(1, 20000) n`,
    sql`insert into customer_contacts (customer_id, is_primary, name, contact_phone, number)
      select id, true, 'Contact', jsonb_build_object('value', '0100' || 1000000 + id, 'country', 'EG'), id from customers`,
    sql`insert into customer_tags (customer_id, tag_id) select id, ${oneOf('tags', 19, 'id')} from customers where id % 2 = 0`,
    sql`insert into leads (company, representative_id, referral, marketing_provider, campaign_name, cost, created_at)
      select 'Lead ' || n, ${someone}, ${source}, 10, ${inTheYear('n')} from generate_series(1, 20000) n`,
  ]
}

/** Ten calls with each customer. Every second one leads to an order. */
const callsAndOrders = [
  sql`insert into calls
      (customer_id, representative_id, action_type, is_visit, duration, result, forecasted_sales, created_at, open_follow_up_at)
    select id, member_id, case when round % 5 = 0 then 'visit' else 'call' end, round % 5 = 0, 300,
      ${inTurn('(round + id / 20)', ['interested', 'call_back', 'resell', 'canceled', 'not_interested'])}, 100,
      now() - ((10 - round) * 36 + id % 36) * interval '1 day',
      case when round = 10 then now() + (id % 60 - 30) * interval '1 day' end
    from generate_series(1, 10) round, customers order by round, id`,
  sql`insert into sales_orders (number, branch_id, customer_id, member_id, call_id, payment_type, currency, currency_rate,
      currency_sales, sales, total_cost, created_at)
    select row_number() over (), (select min(id) from branches), customer_id, representative_id, id, 'installment', 'EGP', 1,
      200, 200, 120, created_at
    from calls where ((id - (select min(id) from calls)) / 20000 + customer_id / 20) % 2 = 0`,
  sql`update calls set sales_order_id = sales_orders.id from sales_orders where call_id = calls.id`,
  sql`update customers set first_call_id = first, last_call_id = last, first_order_id = first_order, crm_progress = 'interested'
    from (select customer_id, min(id) as first, max(id) as last, min(sales_order_id) as first_order from calls group by 1) made
    where customer_id = customers.id`,
  sql`insert into sales_order_items (order_id, position, item_id, name, quantity, currency_rate, price, cost, total_amount, share)
    select id, n, ${oneOf('items', 1000, 'id * 2 + id / 20000 * 14 + n')}, 'Item', 1, 1, 100, 60, 100, 0.5
    from sales_orders, generate_series(0, 1) n`,
  sql`insert into scheduled_payments (payable_type, entered_on, payable_id, order_id, call_id, branch_id, status, pay_at,
      completed_at, amount, currency, currency_rate)
    select ${order}, ${order}, id, id, case when paid then call_id end, branch_id, case when paid then 'completed' else 'pending' end,
      created_at, case when paid then created_at end, 200, 'EGP', 1
    from sales_orders, lateral (select id % 5 > 0 as paid) state`,
  sql`insert into call_items (call_id, item_id) select id, ${oneOf('items', 997, 'id')} from calls where id % 7 = 0`,
  sql`insert into call_sale_items (call_id, position, item_id, price, quantity)
    select id, 0, ${oneOf('items', 997, 'id')}, 100, 2 from calls where id % 7 = 1`,
  sql`insert into call_tags (call_id, tag_id) select id, ${oneOf('tags', 20, 'id')} from calls where id % 13 = 0`,
  sql`insert into call_catalogue_views (call_id, item_id, seconds, date)
    select id, ${oneOf('items', 997, 'id')}, 40, created_at from calls where is_visit and id % 3 = 0`,
  sql`insert into sales_subscriptions (order_id, starts_at, ends_at, invoice_period)
    select id, created_at::date, created_at::date + 90, 'monthly' from sales_orders where id % 47 = 0`,
  sql`update sales_orders set subscription_id = running.id from sales_subscriptions running where order_id = sales_orders.id`,
]

/**
 * Needs the last call of each customer, which is set by then. A plan has two slots 14 days apart,
 * and only the first has a call: plan 5 gets the days 1 + 5 = 6 and 20. The latest possible day is
 * 28, so the slots fit into every month. Targets cover this month and the twelve before it, each
 * with ten different items.
 */
const plansAndTargets = (people: number[]) => [
  sql`insert into action_plans (customer_id, member_id, period_date)
    select id, member_id, date_trunc('month', now() - id % 11 * interval '1 month') from customers`,
  sql`insert into action_plan_slots (plan_id, day, planned_on, call_id)
    select plans.id, day, period_date + day - 1, case when round = 0 then last_call_id end
    from action_plans plans join customers on customers.id = customer_id, generate_series(0, 1) round,
      lateral (select 1 + plans.id % 14 + round * 14 as day) planned`,
  sql`insert into targets (representative_id, start_date, end_date, call_goal, call_sales_goal)
    select person, start, start + interval '1 month - 1 day', 800, 80000
    from unnest(${sql.param(people)}::int[]) person,
      generate_series(date_trunc('month', now()) - interval '1 year', now(), '1 month') start`,
  sql`insert into target_items (target_id, item_id, goal_quantity)
    select id, ${oneOf('items', 1000, 'representative_id * 2 + n')}, 20 from targets, generate_series(1, 10) n`,
]

/**
 * Expenses choose among the ten newest categories, which are the children, so the parent can be
 * stored with them. They divide the id by 20 because members take turns by remainder: with 20
 * members, a plain remainder by 10 would tie each member to one category. The customers who were
 * never called are added last, as the earlier statements would otherwise give them calls, plans
 * and expenses too.
 */
const otherRecords = [
  sql`insert into crm_projects (name, member_id, area_id, customer_id, expected_finish_date, expected_finish_amount,
      expected_finish_rate, created_at)
    select 'Project ' || id, member_id, area_id, id, created_at + interval '90 days', 5000, id % 100, created_at
    from customers where id % 7 = 0`,
  sql`insert into customer_quotations
      (member_id, customer_id, project_id, status, refuse_reason, due_date, currency, currency_rate, price, created_at)
    select customers.member_id, customers.id, crm_projects.id, ${inTurn('customers.id', ['pending', 'accepted', 'refused'])},
      'Reason ' || customers.id % 5, current_date, 'EGP', 1, 4000, customers.created_at
    from customers left join crm_projects on customer_id = customers.id`,
  sql`insert into complaints (member_id, customer_id, area_id, status, closed_at, created_at)
    select member_id, id, area_id, ${inTurn('id', ['pending', 'closed'])}, now(), created_at from customers where id % 7 = 1`,
  sql`insert into complaint_follows (complaint_id) select id from complaints`,
  sql`insert into cash_expenses (member_id, customer_id, amount, date, category_id, subcategory_id)
    select member_id, customers.id, 50, customers.created_at, parent_id, kinds.id
    from customers join expense_categories kinds on kinds.id = ${oneOf('expense_categories', 10, 'customers.id / 20')}`,
  sql`insert into customers (company_name, country_code, member_id, referral, created_at)
    select 'Never called ' || id, country_code, member_id, referral, created_at from customers where id % 41 = 0`,
]

/**
 * Stores a year for these members: 20,000 customers, 200,000 calls, 100,000 orders, and some records of all other
 * kinds.
 */
export const yearOf = (people: number[]) => [
  ...catalogues,
  ...customersAndLeads(inTurn('n', people, 'int')),
  ...callsAndOrders,
  ...plansAndTargets(people),
  ...otherRecords,
]
