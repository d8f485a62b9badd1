/*
 * Defines the rows of items and amounts in a form: how one starts, how it is edited and what is
 * sent.
 */
import type { Consumption } from '@contract/sessions'
import { minValue, required } from '@vuelidate/validators'
import type { RowsColumn } from '@/components/rows/columns'
import type { AnyRecord } from '@/core/crud'
import ItemSelectV2 from '@/modules/items/components/ItemSelectV2.vue'

/** A row of a plan or session in the form. */
export interface ItemRow extends Consumption {
  /**
   * Not set on a blank row.
   */
  id?: number
  item: AnyRecord | null
}

export const blankRow = (): ItemRow => ({ item_id: null, item: null, consumption: 0 })

/**
 * Leaves out `item`, which serves the form, and sends its `item_id` instead.
 */
export const sentRow = ({ id, item_id, consumption }: ItemRow) => ({ id, item_id, consumption })

export const itemColumn: RowsColumn<ItemRow> = {
  key: 'item',
  title: 'shared.item',
  control: ItemSelectV2,
  attributes: { preload: true },
  rules: { required },
  // Keeps `item_id` in step with the chosen item. Clearing the choice sets it to null.
  changed: (row, item) => (row.item_id = item?.id ?? null),
}

export const consumptionColumn: RowsColumn<ItemRow> = {
  key: 'consumption',
  title: 'shared.consumption',
  type: 'quantity',
  width: '14rem',
  // A function, because the unit depends on the row's item. Without an item there is no unit.
  attributes: ({ item }) => ({ min: 0, decimals: 2, unit: item?.unit }),
  rules: { required, minValue: minValue(0) },
}
