/*
 * Defines the category and label fields of ticket forms, as functions so that the stores are
 * looked up when a form is built and not on import.
 */
import { required } from '@vuelidate/validators'
import type { CrudFormField } from '@/components/form/fields'
import RecordPicker from '@/components/select/RecordPicker.vue'
import { useHdMembersStore, useTicketsStore } from '../store'

// The results of a picker must not replace the list behind the form.
export const categoryField = (): CrudFormField<'category'> => ({
  key: 'category',
  label: 'shared.category',
  control: RecordPicker,
  attributes: {
    fetch: useTicketsStore().fetchCategories,
    page: 'hd_members_categories',
    preload: true,
    clearable: true,
  },
  idAs: 'category_id',
  rules: { required },
})

/**
 * Uses the members' store directly, because the customers' store has no labels. Several can be
 * chosen, so the value starts as an empty list.
 */
export const labelsField = (): CrudFormField<'labels'> => ({
  key: 'labels',
  label: 'hd.labels',
  control: RecordPicker,
  attributes: { fetch: useHdMembersStore().fetchLabels, page: 'hd_members_labels', preload: true, multiple: true },
  idAs: 'label_ids',
  defaultValue: [],
  rules: { required },
})
