/*
 * Keeps projects, units and the unit fields in one store and offers the actions that read and
 * change them. A unit action works below a project if it is given one, and otherwise on the
 * general address of the units. Reads of units wait for the unit fields. itemFieldHandlers passes
 * the field actions on in the shape that the custom field components expect.
 */
import type { RealEstateItem, RealEstateItemField, RealEstateProject } from '@server/modules/real-estates/record'
import type { FieldHandlers } from '@/components/custom-fields/definition'
import { readForForm, type AnyRecord, type Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { RealEstateItem, RealEstateItemField, RealEstateProject }

/**
 * Holds the whole record and not just its id, because updateItemParam also reads its project_id.
 */
type Change = { item: AnyRecord; param: string; value?: unknown }

/**
 * The names passed to named() also yield actions that are not written out here, such as
 * fetchProjects, fetchItemFields and deleteItemField.
 */
export const useRealEstateStore = appStore(
  'realEstate',
  'modules/real-estates',
  {
    real_estate_projects: collection<RealEstateProject>({ path: '/projects' }).named('Project', 'Projects'),
    real_estate_items: collection<RealEstateItem>({ path: '/items' }).named('Item', 'Items'),
    real_estate_item_fields: collection<RealEstateItemField>({ path: '/items/fields', cached: true }).named(
      'ItemField',
      'ItemFields',
    ),
  },
  ({ real_estate_projects: projects, real_estate_items: items, real_estate_item_fields: fields }) => {
    /** The address of the units: below a project if one is given. */
    const below = (project?: Id | null) => (project ? items.from(`${projects.address}/${project}/items`) : items)

    /** Lists and forms of units also show the fields that the company has defined, so these are loaded first. */
    const withFields = async <T>(read: () => Promise<T>) => {
      // If this rejects, read is never called and the caller gets the error.
      await fields.refetch({}, true)
      return read()
    }
    const asForm = { useFormData: true, forcePost: true }

    return {
      updateProjectParam: ({ item, param, value }: Change) => projects.updateParam(item, param, value),
      importProjects: (file: File, extra?: AnyRecord) => projects.importFile(file, extra),

      // project_id chooses the address and also stays in the params. With project 7, the request
      // goes to /7/items below the address of the projects.
      fetchItems: (params: AnyRecord = {}, { dontStore }: FetchOptions = {}) =>
        withFields(() => below(params.project_id).fetch(params, dontStore)),
      // The params serve only to find the project; get receives an empty object in their place.
      getItem: (id?: Id | null, params: AnyRecord = {}, forceFetch = false) =>
        withFields(() => below(params.project_id).get(id, {}, { forceFetch })),
      storeItem: (item: AnyRecord) => below(item.project_id).store(item, asForm),
      updateItem: (item: AnyRecord) => below(item.project_id).update(item, asForm),
      updateItemParam: ({ item, param, value }: Change) => below(item.project_id).updateParam(item, param, value),
      // Only ids arrive here, so the project must be passed separately.
      deleteItem: (id: Id | Id[], project?: Id) => below(project).destroy(id, true),
      importItems: (file: File, extra?: AnyRecord) => items.importFile(file, extra),
      exportItems: (params: AnyRecord) => items.exportFile(params),

      storeOrUpdateItemField: (field: AnyRecord) => fields.store(field),
      async reorderItemFields(order: AnyRecord) {
        const answer = await fields.send('/reorder', order)
        // Not awaited, and a failure is swallowed: the new order is already stored, so the caller
        // should get its answer and no error.
        fields.refetch().catch(() => {})
        return answer
      },
    }
  },
)

export const itemFieldHandlers = (): FieldHandlers => {
  const store = useRealEstateStore()
  return {
    fetch: () => readForForm(store.real_estate_item_fields, store.fetchItemFields),
    get: id => store.getItemField(id, {}, true),
    storeOrUpdate: store.storeOrUpdateItemField,
    reorder: store.reorderItemFields,
    // Passes on the id alone, whatever else the caller adds.
    delete: id => store.deleteItemField(id),
  }
}
