/*
 * Keeps the shop's records in one collection per kind, all under one server path. Beyond what the
 * collections offer, it adds the few calls that need a path or a rule of their own.
 */
import type { EComOrderStatus } from '@contract/marketplace'
import type { EComBrand, EComCategory, EComSlide } from '@server/modules/marketplace/catalog'
import type { EComCoupon } from '@server/modules/marketplace/coupons'
import type { EComOrder } from '@server/modules/marketplace/orders'
import type { EComProduct } from '@server/modules/marketplace/products'
import type { Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { EComBrand, EComCategory, EComCoupon, EComOrder, EComProduct, EComSlide }

export const useECommerceStore = appStore(
  'e-commerce',
  'modules/ecom/members',
  {
    products: collection<EComProduct>({ softDelete: true }).named('EComProduct', 'EComProducts'),
    brands: collection<EComBrand>(),
    slides: collection<EComSlide>(),
    categories: collection<EComCategory>(),
    orders: collection<EComOrder>(),
    coupons: collection<EComCoupon>(),
  },
  ({ products, orders }) => ({
    // Products are deleted softly, so one can come back. The empty body is enough, since the path
    // names the product.
    restoreEComProduct: (id: Id) => products.at(`/${id}/restore`).store({}),
    /** Always asks the server, since the links to the order before and after change with every new order. */
    getOrder: (id: Id, force = true) => orders.get(id, {}, { forceFetch: force }),
    // The status has its own path, so the rest of the order isn't sent along.
    updateOrderStatus: (id: Id, status: EComOrderStatus) => orders.at(`/${id}/status`).store({ status }),
  }),
)
