import { defineLinkable } from '../items'
import { filled } from '../../core/texts'
import { leftFor } from './left'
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
    return new Map(
      wanted.flatMap(({ id, quantity }) => {
        const count = left.get(id) ?? 0
        return quantity <= count ? [] : [[id, count ? filled(texts.only_left, { count }) : texts.none_left]]
      }),
    )
  },
})
