import { percentOf, safeJsonParse } from '@contract/values'
import { computed } from 'vue'
import { sharedColumn, type Column } from '@/components/list/columns'
import type { AnyRecord, FieldOf } from '@/core/crud'
import { formatMoney } from '@/core/format'
import { localName, t, type LocalName } from '@/core/i18n'
import { useCentralStore } from '@/core/stores/central'
import type { RowDialogs } from './frame'

export const memberColumn = sharedColumn({ key: 'member_name', title: 'shared.member', kind: 'member' })
export const itemColumn = sharedColumn({ key: 'item_name', title: 'shared.item' })
export const quantityColumn = sharedColumn({ key: 'quantity', title: 'shared.quantity', kind: 'number' })
export const salesColumn = sharedColumn({ key: 'total_sales', title: 'crm.total_sales', kind: 'money' })
export const collectionColumn = sharedColumn({ key: 'total_collection', title: 'crm.total_collection', kind: 'money' })

/** Sales, cost and net profit, with the profit as a percentage of sales. All can be sorted. */
export const profitColumns = <Row extends { net_profit: number }>(sales = 'total_sales'): Column<Row>[] => [
  salesColumn({ key: sales as FieldOf<Row>, sortable: true }),
  { key: 'total_cost' as FieldOf<Row>, title: 'crm.total_cost', kind: 'money', sortable: true },
  { key: 'net_profit' as FieldOf<Row>, title: 'shared.net_profit', kind: 'money', sortable: true },
  {
    key: '_ratio' as FieldOf<Row>,
    title: 'crm.profit_ratio',
    kind: 'percent',
    value: (row: AnyRecord) => percentOf(row.net_profit, row[sales]),
    text: ({ value }) => `${formatMoney(value, '')}%`,
  },
]

/** The name in the current language. It may come as JSON text. */
export const nameIn = (name?: LocalName | string | null) =>
  localName(typeof name === 'string' ? safeJsonParse(name, false, { en: name }) : name)

export const areaColumn = sharedColumn({
  key: 'area_name',
  title: 'shared.area',
  text: ({ value }) => nameIn(value) || t('shared.unknown'),
})

/**
 * Returns a function that gives the name of a country for its code. Texts are updated when the list of countries is
 * loaded.
 */
export const useCountryName = (without = 'crm.no_country') => {
  const central = useCentralStore()
  central.fetchCountries().catch(() => {})
  const names = computed(() => new Map(central.countries.data.map(({ country, name }) => [country, name])))
  return (code?: string | null) => (!code || code === 'Unknown' ? t(without) : (names.value.get(code) ?? `[${code}]`))
}

export const useCountryColumn = <Row>(own?: Partial<Column<NoInfer<Row>>>, without?: string) => {
  const nameOf = useCountryName(without)
  const text = ({ item }: { item: AnyRecord }) => nameOf(item.country_code)
  return sharedColumn({ key: 'country_code', title: 'shared.country', text })<Row>(own)
}

/** The customer's name opens his record. The phone icon next to it opens his calls. */
export const clientColumn = <Row>(
  dialogs: RowDialogs,
  { id = 'customer_id', ...own }: Partial<Column<NoInfer<Row>>> & { id?: string } = {},
) =>
  sharedColumn({
    key: 'client_name',
    title: 'shared.client',
    open: ({ item }) => dialogs.openCustomer(item[id]),
    button: {
      icon: 'la-phone',
      title: 'crm.show_client_calls',
      shown: row => row[id],
      run: ({ item, value }) => dialogs.openCustomerCalls({ id: item[id], company_name: value }),
    },
  })<Row>(own as Partial<Column<Row>>)

/** The number of a call, which opens the call. */
export const callColumn = <Row>(dialogs: RowDialogs, own?: Partial<Column<NoInfer<Row>>>) =>
  sharedColumn({ key: 'call_id', title: 'crm.call_id', open: ({ value }) => dialogs.openCall(value) })<Row>(own)
