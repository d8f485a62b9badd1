import { readForForm, type ListState } from '@/core/crud'

export type FieldType = 'text' | 'email' | 'number' | 'select' | 'date' | 'textarea'

export interface SelectableOption {
  /** The name shown. */
  key: string
  /** The value that records keep. */
  value: string
}

export interface FieldOptions {
  selectable?: SelectableOption[]
}

/** A field that a tenant has given a kind of record. Records keep its value under `field_` and its id. */
export interface DynamicFieldDefinition {
  id: number
  name: { ar: string; en: string }
  type: FieldType
  is_searchable: boolean
  is_required: boolean
  options: FieldOptions
  order: number
}

/** What an app's store does with the definitions of one of its kinds of record. */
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

/** The stores of contracts name what they do with their fields alike. */
export const handlersOfContractFields = (store: ContractFieldsStore): FieldHandlers => ({
  fetch: () => readForForm(store.contract_fields, store.fetchContractFields),
  get: id => store.getContractField(id, {}, true),
  storeOrUpdate: store.storeOrUpdateContractField,
  reorder: store.reorderContractFields,
  delete: id => store.deleteContractField(id),
})

export const valueKey = ({ id }: Pick<DynamicFieldDefinition, 'id'>) => `field_${id}`
