import { test } from 'vitest'
import { idsIn, idsUpTo, placeOf, type Step } from './testing/moments'
import { seedsOr, isLongRun } from './testing/random-tools'
import { differences, stateOf, sumsOf } from './testing/state'
import { tellStories } from './testing/stories'

// Laws that hold on every road. They tell random stories, and the shortest one that breaks a law if any does.
// A long run: TRADE_SEEDS=1-40 npm run with-postgres -- npx vitest run server/laws
const seeds = seedsOr(4)
const stories = isLongRun ? 12 : 4

const changedBy = ({ path }: Step) => idsIn(path)
/** Whether a step works with what another has made or changed. */
const worksWith = (step: Step, other: Step) =>
  idsIn([step.path, step.body]).some(id => placeOf(id) === other.place || changedBy(other).includes(id))
const partyOf = ({ body }: Step) => Object(body).ga_account_code || Object(body).supplier_id
/**
 * Money that names no document counts in the currency of what is owed at that time, if it is foreign to the company or
 * to whoever pays or gets it.
 */
const isOnAccount = (step: Step, foreign: unknown[]) => {
  const party = partyOf(step)
  return (
    /revenues|expenses/.test(step.path) && party && (Object(step.body).currency_rate !== 1 || foreign.includes(party))
  )
}
/** Whoever pays all that is due pays less after a return. */
const paysAllOf = (step: Step, other: Step) =>
  (step.path.endsWith('/multi') || Object(step.body).multi_payment) &&
  idsIn(step.body).some(id => idsIn(other.body).includes(id))
const returnedBy = ({ body }: Step) =>
  /^(bounce|credit_note)_invoice$/.test(Object(body).type) ? Object(body).reference_id : undefined
/** Goods of an order that names an item twice are divided among its lines, and each part is worth whole cents. */
const dividedFrom = ({ path, body }: Step) => {
  const { reference_id, items = [] } = Object(body)
  const isTwice = new Set(items.map(({ id }: { id: number }) => id)).size < items.length
  return path.endsWith('wsm/transactions') && isTwice && reference_id
}
/** Returns of one invoice share its last cent in the order of their entry, and so do such goods. */
const sharesCents = (step: Step, other: Step) =>
  [returnedBy, dividedFrom].some(origin => origin(step) && origin(step) === origin(other))
const paysSame = ({ body }: Step, other: Step) =>
  Object(body).payable_id &&
  (['payable_type', 'payable_id'] as const).every(name => Object(body)[name] === Object(other.body)[name])
/** Money completes the installments that are planned by then. What is planned after it still waits. */
const plansFor = (step: Step, other: Step) => Object(step.body).status === 'pending' && paysSame(step, other)
/** Money goes into the wallets that there are, and what is imported again replaces what was imported before. */
const needs = (step: Step, other: Step, foreign: unknown[]) =>
  /treasuries|bank-accounts/.test(other.path) ||
  (step.body instanceof FormData && step.path === other.path) ||
  (isOnAccount(step, foreign) && (/invoices|orders|payments/.test(other.path) || partyOf(other) === partyOf(step))) ||
  paysAllOf(step, other) ||
  sharesCents(step, other) ||
  plansFor(step, other) ||
  worksWith(step, other)

const daysIn = ({ at, body }: Step) =>
  [new Date(at), ...Object.values(body ?? {})].flatMap(
    value => /^"(\d{4}-\d\d-\d\d)/.exec(JSON.stringify(value))?.[1] ?? [],
  )

/** Whoever may confirm collections can also lower a cash sale of an earlier day, and with it what was taken then. */
const isLowered = ({ path }: Step, difference: string) => {
  const [before, after] = difference.split(': ')[1].split(' → ')
  return /sales-orders|invoices\/invoices/.test(path) && (parseFloat(after) || 0) < parseFloat(before)
}

/**
 * The first day on which a step may change sums: it names that day, or changes a record of then. A corrected document
 * changes no money that was taken, unless it is published or called off, gets another date or currency, or was not paid
 * in cash after all.
 */
const firstDay = (step: Step, steps: Step[], difference: string) => {
  const own = daysIn(step).sort()
  const earlier = steps.filter(other => worksWith({ ...step, body: undefined }, other))
  const isMoney = /revenues|expenses|payments|import/.test(step.path)
  const { payment_type, currency, ...body } = Object(step.body)
  const isConverted = currency && earlier.some(other => (Object(other.body).currency ?? currency) !== currency)
  const isTurned = step.verb === 'delete' || 'status' in body || 'is_draft' in body || payment_type === 'installment'
  const isCorrected = !isMoney && !isTurned && !isConverted && own.length === 1
  if (isCorrected && /Treasury|BankAccount/.test(difference) && !isLowered(step, difference)) return own[0]
  return [...own, ...earlier.flatMap(daysIn)].sort()[0]
}

// What is entered today and dated today changes no sum of a day before.
test.for(seeds)('the past stays: seed %i', seed =>
  tellStories(seed, { stories, daysBack: 0 }, ({ here, setUp, isToday, go, tell }) => async steps => {
    await tell(steps.filter(step => !isToday(step)))
    const all = [...setUp, ...steps]
    let before = await sumsOf(here)
    for (const step of steps.filter(isToday)) {
      await go(step)
      const after = await sumsOf(here)
      // What was due then may be paid by now.
      const changed = differences(before, after).filter(
        name => name.slice(0, 10) < firstDay(step, all, name) && !name.includes(' pending '),
      )
      // An import may correct older records.
      if (changed.length && !(step.body instanceof FormData)) return changed
      before = after
    }
    return []
  }),
)

/** What is sent to give a record its former values. Goods that have left with it come back when it is a draft again. */
const backTo = (former: any, { body }: Step) => {
  const { validate_wsm_stock } = Object(body)
  const values = { ...former, updated_at: undefined, validate_wsm_stock }
  const hadMoved = !validate_wsm_stock || former.items.some((line: any) => line.processed_quantity)
  return hadMoved ? [values] : [{ is_draft: true }, { ...values, validate_wsm_stock: undefined }]
}

const totalOf = ({ currency_total, currency_sales }: any) => currency_total ?? currency_sales
/** What is taken off a cash sale of an earlier day was never received. So it is due if it is charged again. */
const isLessCash = (former: any, now: any) => former.payment_type === 'cash' && totalOf(now) < totalOf(former)

/** What a check has paid waits again once it is taken back, also if other money has come since. */
const waitsAgain = (step: Step, steps: Step[]) =>
  /revenues/.test(step.path) &&
  steps.some(other => plansFor(other, step)) &&
  steps.some(other => other.place > step.place && /revenues/.test(other.path) && paysSame(other, step))

// After a step is taken back, all is as if it had never been done, also what was done in between.
test.for(seeds)('undone is undone: seed %i', seed =>
  tellStories(seed, { stories }, ({ here, foreign, steps, random, go, tell, newStep }) => {
    const isFree = (step: Step) => !steps.some(other => other.place > step.place && needs(other, step, foreign))
    const able = steps.filter(step => step.verb !== 'delete' && isFree(step) && !waitsAgain(step, steps))
    const step = able[Math.floor(random() * able.length)]
    // Who deletes a package deletes its stays too, also those that were entered before it.
    if (!step || Object(step.body).room_reservation_ids?.length) return
    const { verb, path, headers } = step
    /** An invoice takes the cash of its order with it. What is taken off that is due if it is charged again, on any day. */
    const hasOrdersCash = async ({ sales_order_id }: any) =>
      sales_order_id &&
      (await here.owner.get(`modules/common/resources/sales-orders/${sales_order_id}`)).body.data.payment_type ===
        'cash'
    const isCanceled = /revenues|expenses/.test(path) && random() < 0.5
    /** Takes the step, and returns those that take it back. */
    const take = async () => {
      const former = changedBy(step).length ? (await here.owner.get(path)).body?.data : undefined
      const answer = await go(step)
      if (!answer) return []
      const isOfThatDay = steps.some(({ place, at }) => place === placeOf(former?.id) && at === step.at)
      if (former && !isOfThatDay && isLessCash(former, answer.body.data)) return []
      if (former && totalOf(former) !== totalOf(answer.body.data) && (await hasOrdersCash(former))) return []
      if (former) return backTo(former, step).map(body => newStep({ verb, path, headers, body }))
      // Of several payments that are made at once, the answer names the last.
      const made = new Set([answer.body.data ?? []].flat().flatMap(({ id }) => idsUpTo(id)))
      return [...made].map(id =>
        isCanceled
          ? newStep({ verb: 'post', path: `${path}/cancel/${id}`, headers })
          : newStep({ verb: 'delete', path: `${path}/${id}`, headers }),
      )
    }
    return async steps => {
      const before = steps.slice(0, steps.indexOf(step))
      if (!steps.includes(step) || !(await tell(before))) return []
      const undoing = await take()
      if (!undoing.length || !(await tell([...steps, ...undoing]))) return []
      const end = await stateOf(here)
      if (!(await tell(steps.filter(other => other !== step)))) return []
      const own = [step, ...undoing].map(({ place }) => place)
      return differences(await stateOf(here), end).filter(name => !own.includes(placeOf(idsIn(name)[0])))
    }
  }),
)

// The same steps of a day in another order come to the same end. Who is refused waits for his turn.
test.for(seeds)('any order, the same end: seed %i', seed =>
  tellStories(seed, { stories }, async ({ here, foreign, steps, random, isToday, go, tell }) => {
    const order = steps.filter(step => !isToday(step))
    const waiting = steps.slice(order.length)
    await tell(order)
    for (let tries = 0; waiting.length && tries < 60; tries++) {
      const [step] = waiting.splice(Math.floor(random() * waiting.length), 1)
      const isEarly = waiting.some(
        other => other.place < step.place && (needs(step, other, foreign) || needs(other, step, foreign)),
      )
      if (isEarly || !(await go(step))) waiting.push(step)
      else order.push(step)
    }
    if (waiting.length) return
    return async steps => {
      if (!(await tell(steps))) return []
      const end = await stateOf(here)
      if (!(await tell(order.filter(step => steps.includes(step))))) return []
      return differences(end, await stateOf(here))
    }
  }),
)
