import { decimalsOf } from '@contract/money'
import { eq, max, min, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { inBackground, takeTurns, type Context } from '../../core/context'
import { guardChanges, onEventOf, onRecordEvent } from '../../core/events'
import { backgroundTasks } from '../../core/tasks'
import { baseCurrency } from '../common/exchange-rates'
import { customers } from '../customers/tables'
import { leadReferralCosts, leads } from './tables'

// What marketing has cost is divided among the leads that it has brought, and once more among the customers. Each of them
// has one cost, the latest that covers him. `shared_cost` is his share; whoever has another `cost` got it from somebody,
// and the rest is divided among the others.

type CostRow = typeof leadReferralCosts.$inferSelect
type Period = Pick<CostRow, 'from' | 'to'>

const bearers = { leads, customers }
type Bearer = keyof typeof bearers

const task = 'referral_costs'

const narrowing = ['referral', 'marketing_provider', 'country_code'] as const

/** Source, agency and country limit whom a cost covers, if they are set. */
const suits = (cost: SQL, person: SQL) =>
  sql.join(
    narrowing
      .map(name => sql.identifier(name))
      .map(name => sql`coalesce(${cost}.${name}, '') in ('', ${person}.${name})`),
    sql` and `,
  )

/** Without a cost he has none of his own either. */
const hasNoOwn = (person: SQL) => sql`(${person}.cost in (0, ${person}.shared_cost))`

const isMeantFor = (cost: SQL, bearer: Bearer) =>
  sql`(${cost}.${sql.identifier(`override_${bearer}`)}
    and ${bearers[bearer].created_at} between ${cost}."from" and ${cost}."to" and ${suits(cost, sql`${bearers[bearer]}`)})`

/**
 * A lead that has become a customer came from where the customer is said to come from. It bears no share if the customer has a
 * cost of his own, unless customers have theirs in any case.
 */
const covers = (cost: SQL, bearer: Bearer) =>
  bearer === 'customers'
    ? isMeantFor(cost, bearer)
    : sql`(${isMeantFor(cost, bearer)} and not exists (
        select from ${customers} taken where taken.id = ${leads.customer_id} and not (
          ${suits(cost, sql`taken`)} and (${cost}.override_customers or ${hasNoOwn(sql`taken`)}))))`

const own = sql`own`

const hasNone = (bearer: Bearer) => sql`not exists (select from ${leadReferralCosts} own where ${covers(own, bearer)})`

const bearsShare = (bearer: Bearer) => hasNoOwn(sql`${bearers[bearer]}`)

/**
 * Divides all costs of a period anew, to the smallest unit of the currency: the first ones get what is left over. It is no
 * change of the leads and customers themselves: nobody has edited them.
 */
const divide = async (context: Context, { from, to }: Period) => {
  await takeTurns(context, task)
  const { db } = context
  const scale = sql`${10 ** decimalsOf(await baseCurrency(context))}::numeric`
  // The database knows parts of milliseconds.
  const [first, last] = [from.toISOString(), new Date(Number(to) + 1).toISOString()]
  const isDivided = sql`("from" <= ${last} and "to" >= ${first})`
  // Later costs may have taken some of those whom a divided one covers, even if they do not cover this period themselves.
  const [start, end] = [
    sql`least(${first}, (select min("from") from ${leadReferralCosts} where ${isDivided}))`,
    sql`greatest(${last}, (select max("to") from ${leadReferralCosts} where ${isDivided}))`,
  ]
  for (const bearer of ['leads', 'customers'] as const) {
    const table = bearers[bearer]
    // Only whose share has changed is written.
    await db.execute(sql`
      update ${table} set cost = part.share, shared_cost = part.share
      from (
        select id, cost, (div(units, heads) + (place <= units % heads)::int) / ${scale} as share
        from (
          select id, cost, units, count(*) over (partition by cost_id) as heads,
            row_number() over (partition by cost_id order by id) as place
          from (
            select distinct on (${table.id}) ${table.id}, ${table.cost}, own.id as cost_id,
              round(own.cost_amount * ${scale}) as units, ${isDivided} as is_divided
            from ${table} join ${leadReferralCosts} own on ${covers(own, bearer)}
            where "from" <= ${end} and "to" >= ${start} and ${bearsShare(bearer)}
            order by ${table.id}, own.updated_at desc, own.id desc
          ) latest
          where is_divided
        ) counted
      ) part
      where part.id = ${table.id} and part.cost <> part.share`)
  }
  await db.execute(sql`
    update ${leads} set cost = 0, shared_cost = 0
    where ${leads.created_at} between ${first} and ${last} and shared_cost <> 0 and ${bearsShare('leads')} and ${hasNone('leads')}`)
  // Customers for whom no cost is meant take over what their lead bears.
  const during = (moment: PgColumn) => sql`${moment} between ${start} and ${end}`
  await db.execute(sql`
    update ${customers} set cost = taken.cost, shared_cost = taken.cost
    from (
      select ${customers.id}, coalesce(${leads.cost}, 0) as cost
      from ${customers} left join ${leads} on ${leads.customer_id} = ${customers.id}
      where (${during(customers.created_at)} or ${during(leads.created_at)}) and ${bearsShare('customers')}
        and coalesce(${leads.cost}, 0) <> ${customers.cost}
    ) taken
    where taken.id = ${customers.id} and ${hasNone('customers')}`)
}

/** A cost that is saved takes the place of whatever those whom it covers had before. */
export const shareCost = async (context: Context, cost: CostRow) => {
  for (const bearer of ['leads', 'customers'] as const)
    await context.db.execute(sql`
      update ${bearers[bearer]} set shared_cost = cost from ${leadReferralCosts} own
      where own.id = ${cost.id} and ${covers(own, bearer)} and not ${bearsShare(bearer)}`)
  await divide(context, cost)
}

onEventOf(leadReferralCosts, (context, { name, record }) => (name === 'deleted' ? divide(context, record) : undefined))

/** The moments at which those came whose shares may have changed, in transactions that have not ended yet. */
const changed = new WeakMap<Context['db'], Date[]>()

const divideLater = (context: Context, moments: Date[]) => {
  const waiting = changed.get(context.db)
  if (waiting) return void waiting.push(...moments)
  changed.set(context.db, moments)
  context.afterCommit(() =>
    inBackground(context, async inside => {
      const times = moments.map(Number)
      await divide(inside, { from: new Date(Math.min(...times)), to: new Date(Math.max(...times)) })
    }),
  )
}

onRecordEvent((context, { name, table, record }) => {
  if (name === 'created' && (table === leads || table === customers)) divideLater(context, [record.created_at])
})

guardChanges(async (context, { table, before, after, changes }) => {
  if (table !== leads && table !== customers) return
  if (after && ![...narrowing, 'cost', 'customer_id'].some(name => changes[name])) return
  // A lead and the customer whom it has become bear one share.
  const pairs = await context.db
    .select({ lead: leads.created_at, customer: customers.created_at })
    .from(leads)
    .innerJoin(customers, eq(customers.id, leads.customer_id))
    .where(eq(bearers[table === leads ? 'leads' : 'customers'].id, before.id))
  divideLater(context, [before.created_at, ...pairs.flatMap(({ lead, customer }) => [lead, customer])])
})

/**
 * Only for data from before 2026-12-30: finds the shares among stored costs. They are what a cost comes to, divided by all
 * whom it covers. Customers may have one of a time when there were fewer leads.
 */
export const findOlderShares = async (context: Context) => {
  const { db } = context
  // They divided many shares in the background. What was still to be done is done here.
  await db.delete(backgroundTasks).where(eq(backgroundTasks.name, task))
  const [period] = await db
    .select({ from: min(leadReferralCosts.from), to: max(leadReferralCosts.to) })
    .from(leadReferralCosts)
  if (!period.from || !period.to) return
  const scale = sql`${10 ** decimalsOf(await baseCurrency(context))}::numeric`
  for (const bearer of ['leads', 'customers'] as const) {
    const table = bearers[bearer]
    await db.execute(sql`
      update ${table} set shared_cost = cost
      from (
        select ${table.id}, div(round(own.cost_amount * ${scale}), count(*) over (partition by own.id)) as share
        from ${table} join ${leadReferralCosts} own on ${isMeantFor(own, bearer)} where ${table.cost} <> 0
      ) part
      where part.id = ${table.id} and ${table.cost} * ${scale} - part.share in (0, 1)`)
  }
  await db.execute(sql`
    update ${customers} set shared_cost = ${customers.cost}
    from ${leads} join ${leadReferralCosts} own on ${isMeantFor(own, 'leads')}
    where ${leads.customer_id} = ${customers.id} and ${leads.shared_cost} <> 0 and ${customers.cost} <> 0 and ${hasNone('customers')}
      and ${customers.cost} * ${scale} - div(round(own.cost_amount * ${scale}), greatest(1, round(own.cost_amount / ${customers.cost}))) in (0, 1)`)
  await divide(context, { from: period.from, to: period.to })
}
