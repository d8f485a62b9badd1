/*
 * Offers a range for date fields, a choice for select fields and a text search for the others.
 */
import { choiceFilter, dateRangeFilter, textFilter } from '@/components/filter/catalogue'
import { localName } from '@/core/i18n'
import { valueKey, type DynamicFieldDefinition } from './definition'

/** A filter for each searchable field. */
export const ownFieldFilters = (fields: DynamicFieldDefinition[]) =>
  fields
    .filter(({ is_searchable }) => is_searchable)
    .map(field => {
      const [name, label] = [`custom[${valueKey(field)}]`, localName(field.name)]
      if (field.type === 'date') return dateRangeFilter(name, label)
      const choices =
        field.type === 'select' && field.options.selectable?.map(({ key, value }) => ({ label: key, value }))
      // A select field without a list gets a text filter, but an empty list still gives a choice
      // filter.
      return choices ? choiceFilter(name, label, choices) : textFilter(name, label)
    })
