import { readForForm, type ListState } from '@/core/crud'

export type FieldType = 'text' | 'email' | 'number' | 'select' | 'date' | 'textarea'

export interface SelectableOption {
  /** The visible name. */
  key: string
  /** The value that records store. */
  value: string
}

export interface FieldOptions {
  selectable?: SelectableOption[]
}

/** A field that a tenant has added to a kind of record. Records store its value under `field_` and its id. */
export interface DynamicFieldDefinition {
  id: number
  name: { ar: string; en: string }
  type: FieldType
  is_searchable: boolean
  is_required: boolean
  options: FieldOptions
  order: number
}

/** The functions with which an app's store manages the fields of one kind of record. */
export interface FieldHandlers {
  fetch(): Promise<unknown>
  get(id: number): Promise<any>
  storeOrUpdate(definition: Record<string, any>): Promise<any>
  reorder(order: { fields: { id: number; order: number }[] }): Promise<unknown>
  delete(id: number): Promise<unknown>
}

interface ContractFieldsStore {
  contract_fields: ListState<any>
  fetchContractFields(): Promise<unknown>
  getContractField(id: number, params: object, forceFetch: boolean): Promise<unknown>
  storeOrUpdateContractField(definition: Record<string, any>): Promise<unknown>
  reorderContractFields(order: { fields: { id: number; order: number }[] }): Promise<unknown>
  deleteContractField(id: number): Promise<unknown>
}

/** The stores of all kinds of contracts use the same names for these functions. */
export const handlersOfContractFields = (store: ContractFieldsStore): FieldHandlers => ({
  fetch: () => readForForm(store.contract_fields, store.fetchContractFields),
  get: id => store.getContractField(id, {}, true),
  storeOrUpdate: store.storeOrUpdateContractField,
  reorder: store.reorderContractFields,
  delete: id => store.deleteContractField(id),
})

export const valueKey = ({ id }: Pick<DynamicFieldDefinition, 'id'>) => `field_${id}`
