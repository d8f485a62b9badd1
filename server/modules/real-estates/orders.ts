import { defineLinkable } from '../items'
import { filled } from '../../core/texts'
import { standingOf } from './left'
import { shortUnit } from './record'
import { realEstateItems } from './tables'
import { texts } from './texts'

/** Lines of orders can sell and rent units, as long as any are left. */
defineLinkable(realEstateItems, {
  record: () => shortUnit,
  describe: ({ id, code, price }) => ({ name: code || `Item #${id}`, price }),
  async refuse(context, wanted) {
    const standing = await standingOf(
      context,
      wanted.map(({ id }) => id),
    )
    return new Map(
      wanted.flatMap(({ id, quantity, before }) => {
        const left = standing.get(id)?.stock ?? 0
        if (quantity - before <= left) return []
        return [[id, left + before ? filled(texts.only_left, { count: left + before }) : texts.none_left]]
      }),
    )
  },
})
