/** Foreign money in minor units: how much it is, and what it is worth in another currency. Debit is above zero. */
export interface Money {
  amount: number
  worth: number
}

export const nothing: Money = { amount: 0, worth: 0 }

export const together = (one: Money, other: Money): Money => ({
  amount: one.amount + other.amount,
  worth: one.worth + other.worth,
})

/**
 * What a move is worth beside the money that is there already. Money leaves, or a debt is settled, at what it is worth on
 * average, and the last of it takes what is left. What goes beyond that, and all that is added, counts at its own worth.
 * Money that comes from `elsewhere` is still worth what it was there.
 */
export const worthBeside = (held: Money, { amount, worth }: Money, elsewhere?: Money) => {
  const known = held.amount * amount < 0 ? held : elsewhere
  if (!amount || !known || known.amount * amount >= 0) return worth
  const share = Math.min(1, Math.abs(known.amount / amount))
  const part = Math.min(1, Math.abs(amount / known.amount))
  return Math.round(worth * (1 - share)) - Math.round(known.worth * part)
}

/** All that one journal moves on an account. */
export interface Move extends Money {
  journal: number
  date: Date
  account_id: number
}

export type Found = Pick<Move, 'journal' | 'account_id' | 'worth'>

/**
 * What is missing in wallets of one currency beside each journal. They are gone through together: money that goes on into
 * another wallet takes its worth along.
 */
export const missingInWallets = (before: Map<number, Money>, moves: Move[]): Found[] => {
  const held = new Map(before)
  const missing: Found[] = []
  const heldIn = (account: number) => held.get(account) ?? nothing
  for (let index = 0; index < moves.length;) {
    const { journal } = moves[index]
    const own = []
    while (moves[index]?.journal === journal) own.push(moves[index++])
    const leaves = ({ account_id, amount }: Move) => heldIn(account_id).amount * amount < 0
    let elsewhere = nothing
    for (const move of [...own.filter(leaves), ...own.filter(move => !leaves(move))]) {
      const { account_id, amount } = move
      const worth = worthBeside(heldIn(account_id), move, elsewhere)
      missing.push({ journal, account_id, worth: worth - move.worth })
      elsewhere = together(elsewhere, { amount, worth })
      held.set(account_id, together(heldIn(account_id), { amount, worth }))
    }
  }
  return missing
}

/**
 * What a journal moves on the account of somebody who owes or is owed money, how much of that names no document, and what it
 * moves there in the company's currency.
 */
export interface PartyMove extends Move {
  free: Money
  others: number
}

/** A debt and a credit settle each other, each at what it is worth on average. */
const offset = (debt: Money, credit: Money): [Money, Money] => {
  const settled = debt.amount * credit.amount < 0 ? Math.min(Math.abs(debt.amount), Math.abs(credit.amount)) : 0
  const without = ({ amount, worth }: Money) => ({
    amount: amount - Math.sign(amount) * settled,
    worth: settled ? worth - Math.round((worth * settled) / Math.abs(amount)) : worth,
  })
  return [without(debt), without(credit)]
}

/**
 * Money that names no document: what is `free` for debts in its own currency, and what is `lent` to debts in the company's. The
 * latter comes back as soon as these are paid otherwise.
 */
const freeMoney = () => {
  const pools = { free: nothing, lent: nothing }
  /** Of the money of each journal, the part that is in each pool. */
  const parts = new Map<number, Record<keyof typeof pools, number>>()
  const shift = (from: keyof typeof pools, to: keyof typeof pools, part: number) => {
    const { amount, worth } = pools[from]
    const moved = { amount: Math.round(amount * part), worth: Math.round(worth * part) }
    pools[from] = { amount: amount - moved.amount, worth: worth - moved.worth }
    pools[to] = together(pools[to], moved)
    for (const own of parts.values()) {
      own[to] += own[from] * part
      own[from] *= 1 - part
    }
  }
  return {
    pools,
    parts,
    /** Whoever gets his dollars back has lent none any more. */
    recallFor({ amount }: Money) {
      if (amount * pools.lent.amount < 0) shift('lent', 'free', 1)
    },
    add(journal: number, money: Money) {
      pools.free = together(pools.free, { amount: money.amount, worth: worthBeside(pools.free, money) })
      parts.set(journal, { free: 1, lent: 0 })
    },
    /** Settles documents, and returns what is left of them. */
    settle(documents: Money) {
      const { amount } = pools.free
      const [left, free] = offset(documents, pools.free)
      pools.free = free
      if (amount) for (const own of parts.values()) own.free *= free.amount / amount
      return left
    },
    /** Follows what is owed in the company's currency. */
    lend(others: number) {
      const open = others + pools.lent.worth
      const { free, lent } = pools
      if (open * free.worth < 0) shift('free', 'lent', Math.min(1, Math.abs(open / free.worth)))
      else if (open * lent.worth > 0) shift('lent', 'free', Math.min(1, open / lent.worth))
    },
  }
}

/**
 * What is missing on the account of somebody who owes or is owed foreign money, from a moment on at which that was nothing.
 * Documents and their payments know together what they are worth. Money that names no document settles them on average,
 * whether it comes before or after them. Whoever owes nothing any more owes nothing in the company's currency either, and
 * nobody who owes dollars has a credit in pounds. `others` is what is owed in the company's currency before. Also returns which
 * part of each journal's money is lent to that in the end.
 */
export const missingOfParty = (moves: PartyMove[], others = 0) => {
  const missing: Found[] = []
  const money = freeMoney()
  let documents = nothing
  const worth = () => documents.worth + money.pools.free.worth
  const settle = ({ journal, account_id }: Move, expected: number) => {
    documents = money.settle(documents)
    missing.push({ journal, account_id, worth: worth() - expected })
  }
  for (let index = 0; index < moves.length;) {
    // The journals of one payment bear the same moment.
    const moment = moves[index].date.getTime()
    const own: PartyMove[] = []
    while (moves[index]?.date.getTime() === moment) own.push(moves[index++])
    const step = own
      .map(({ amount, worth, free }) => ({ amount: amount - free.amount, worth: worth - free.worth }))
      .reduce(together, nothing)
    const expected = worth() + step.worth
    const next = together(documents, step)
    if (!next.amount) next.worth = 0
    else if (next.amount * next.worth <= 0) next.worth = documents.worth + worthBeside(documents, step)
    documents = next
    const last = own.findLast(({ amount }) => amount) ?? own.at(-1)!
    settle(last, expected)
    for (const move of own) {
      if (!move.free.amount) continue
      money.recallFor(move.free)
      const expected = worth() + move.free.worth
      money.add(move.journal, move.free)
      settle(move, expected)
    }
    others += own.reduce((sum, move) => sum + move.others, 0)
    money.lend(others)
    settle(last, worth())
  }
  return { missing, lent: new Map([...money.parts].map(([journal, { lent }]) => [journal, lent])) }
}
