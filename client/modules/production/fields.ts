import { longestTitle } from '@contract/production'
import { maxLength, minValue, required } from '@vuelidate/validators'
import { fieldLike, type CrudFormField } from '@/components/form/fields'
import type { RowsColumn } from '@/components/rows/columns'
import type { AnyRecord } from '@/core/crud'
import ItemSelectV2 from '@/modules/items/components/ItemSelectV2.vue'

export const half = { xs: 12, md: 6 }

export const titleField = fieldLike({ rules: { required, maxLength: maxLength(longestTitle) }, grid: half })

export const activeField: CrudFormField<'active'> = {
  key: 'active',
  label: 'shared.active',
  placeholder: 'shared.mark_as_active',
  type: 'switch',
  defaultValue: true,
  grid: half,
}

/** A quantity of an item: one row of what production makes or uses. */
export interface GoodsLine {
  id?: number
  item: AnyRecord | null
  quantity: number | null
}

export const newLine = (): GoodsLine => ({ item: null, quantity: 0 })

/** Production neither makes nor uses services. */
export const itemColumn = <Row extends GoodsLine>(title = 'shared.item'): RowsColumn<Row> => ({
  key: 'item',
  title,
  control: ItemSelectV2,
  attributes: { params: { is_service: false } },
})

export const quantityColumn = <Row extends GoodsLine>(): RowsColumn<Row> => ({
  key: 'quantity',
  title: 'shared.quantity',
  type: 'quantity',
  width: '11rem',
  attributes: ({ item }) => ({ min: 0, unit: item?.unit }),
  rules: { minValue: minValue(0) },
})

export const goodsColumns: RowsColumn<GoodsLine>[] = [itemColumn(), quantityColumn()]

/** The rows as they are sent to the server. */
export const sentLines = (lines: GoodsLine[]) =>
  lines.map(({ id, item, quantity }) => ({ id, item_id: item?.id, quantity }))

/** The rows of a stored record. Without any, the form begins with one empty row. */
export const readLines = (lines: GoodsLine[] = []) =>
  lines.length ? lines.map(({ id, item, quantity }) => ({ id, item, quantity })) : [newLine()]
