/*
 * Makes units something that lines of orders can refer to, and refuses lines that ask for more
 * than `leftFor` finds in the time of the order.
 */
import { defineLinkable } from '../items'
import { filled } from '../../core/texts'
import { leftFor, leftOneDayFor } from './left'
import { shortUnit } from './record'
import { realEstateItems } from './tables'
import { texts } from './texts'

/** Lines of orders can sell and rent units, as long as any are left. */
defineLinkable(realEstateItems, {
  record: () => shortUnit,
  describe: ({ id, code, price }) => ({ name: code || `Item #${id}`, price }),
  async refuse(context, wanted, order) {
    const left = await leftFor(
      context,
      wanted.map(({ id }) => id),
      order,
    )
    const short = wanted.filter(({ id, quantity }) => quantity > (left.get(id) ?? 0))
    // Asked only for the short ones, to tell a unit that is merely let in that time from one that
    // is sold or reserved.
    const later = await leftOneDayFor(
      context,
      short.map(({ id }) => id),
      order.customer_id,
    )
    return new Map(
      short.map(({ id }) => {
        // Zero left goes on to the second question: 1 left later gives `let_then`, 0 gives
        // `none_left`.
        const count = left.get(id)
        return [id, count ? filled(texts.only_left, { count }) : later.get(id) ? texts.let_then : texts.none_left]
      }),
    )
  },
})
