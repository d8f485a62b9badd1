import { computed, ref } from 'vue'
import type { QuotationExtraColumn } from '@/components/print-html/templates/quotation-variables'
import { randomId } from '@/core/helpers/random'
import { settingOf, useSettingsStore } from '@/core/stores/settings'

const setting = { group: 'crm', key: 'quotation_dynamic_columns' }
const address = `${setting.group}.${setting.key}`

export const extraColumns = (): QuotationExtraColumn[] => settingOf(address) ?? []

/** Functions for changing the columns that the company has added to all its quotations. */
export const useExtraColumns = () => {
  const settings = useSettingsStore()
  const saving = ref(false)

  const save = async (change: (columns: QuotationExtraColumn[]) => QuotationExtraColumn[]) => {
    if (saving.value) return
    saving.value = true
    try {
      // The whole list is saved, so it must contain what others have added since the login.
      await settings.reloadSetting(address)
      await settings.storeOrUpdateSetting({ ...setting, value: change(extraColumns()) })
    } catch {
      // The error has already been shown.
    } finally {
      saving.value = false
    }
  }

  // An error has already been shown.
  settings.reloadSetting(address).catch(() => {})

  return {
    columns: computed(extraColumns),
    saving,
    add: () => save(columns => [...columns, { id: randomId(), name: 'Column Name' }]),
    rename: ({ id }: QuotationExtraColumn, name: string) =>
      save(columns => columns.map(column => (column.id === id ? { id, name } : column))),
    remove: ({ id }: QuotationExtraColumn) => save(columns => columns.filter(column => column.id !== id)),
  }
}
