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

/** What a journal moves on the account of somebody who owes or is owed money, and how much of that names no document. */
interface PartyMove extends Move {
  free: Money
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
 * What is missing on the account of somebody who owes or is owed foreign money, from a moment on at which that was nothing.
 * Documents and their payments know together what they are worth. Money that names no document settles them on average.
 * Whoever owes nothing any more owes nothing in the company's currency either, and nobody who owes dollars has a credit in
 * pounds.
 */
export const missingOfParty = (moves: PartyMove[]): Found[] => {
  const missing: Found[] = []
  let [documents, free] = [nothing, nothing]
  const settle = ({ journal, account_id }: Move, expected: number) => {
    ;[documents, free] = offset(documents, free)
    missing.push({ journal, account_id, worth: documents.worth + free.worth - expected })
  }
  for (let index = 0; index < moves.length;) {
    // The journals of one payment bear the same moment.
    const moment = moves[index].date.getTime()
    const own: PartyMove[] = []
    while (moves[index]?.date.getTime() === moment) own.push(moves[index++])
    const step = own
      .map(({ amount, worth, free }) => ({ amount: amount - free.amount, worth: worth - free.worth }))
      .reduce(together, nothing)
    const expected = documents.worth + free.worth + step.worth
    const next = together(documents, step)
    if (!next.amount) next.worth = 0
    else if (next.amount * next.worth <= 0) next.worth = documents.worth + worthBeside(documents, step)
    documents = next
    settle(own.findLast(({ amount }) => amount) ?? own.at(-1)!, expected)
    for (const move of own) {
      if (!move.free.amount) continue
      const expected = documents.worth + free.worth + move.free.worth
      free = together(free, { amount: move.free.amount, worth: worthBeside(free, move.free) })
      settle(move, expected)
    }
  }
  return missing
}
