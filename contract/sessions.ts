import { exactSum, numberOrZero } from './values'

/** A row of a plan or session. */
export interface Consumption {
  item_id: number | null
  consumption: number | null
}

const ofItem = (rows: readonly Consumption[], item: number | null) =>
  rows.filter(({ item_id }) => item_id === item).map(({ consumption }) => numberOrZero(consumption))

/** How much of an item a plan still allows. Below zero if more was used than the plan now contains. */
export const allowanceOf = (item: number | null, planned: readonly Consumption[], used: readonly Consumption[]) =>
  exactSum([...ofItem(planned, item), ...ofItem(used, item).map(amount => -amount)])

/** Rows with the same item share its allowance, even within one session. */
export const exceedsPlan = (
  { item_id }: Consumption,
  session: readonly Consumption[],
  planned: readonly Consumption[],
  usedByOthers: readonly Consumption[],
) => allowanceOf(item_id, planned, [...usedByOthers, ...session]) < 0
