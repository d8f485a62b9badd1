import { exactSum, numberOrZero } from './values'

/** A row of a plan or of a session. */
export interface Consumption {
  item_id: number | null
  consumption: number | null
}

const ofItem = (rows: readonly Consumption[], item: number | null) =>
  rows.filter(({ item_id }) => item_id === item).map(({ consumption }) => numberOrZero(consumption))

/** What a plan still allows of an item; below zero where more has been used than it now holds. */
export const allowanceOf = (item: number | null, planned: readonly Consumption[], used: readonly Consumption[]) =>
  exactSum([...ofItem(planned, item), ...ofItem(used, item).map(amount => -amount)])

/** Rows of one item share its allowance, also within one session. */
export const exceedsPlan = (
  { item_id }: Consumption,
  session: readonly Consumption[],
  planned: readonly Consumption[],
  usedByOthers: readonly Consumption[],
) => allowanceOf(item_id, planned, [...usedByOthers, ...session]) < 0
