/*
 * Sets up categories and labels of tickets with one set of options, as both are a translated name
 * with a visibility. Staff can manage both, while customers can only list categories.
 */
import { carriers } from '@contract/carriers'
import { eq } from 'drizzle-orm'
import { record, type RecordFrom } from '../../core/record'
import { resource } from '../../core/resource'
import { readsTranslatedName, translatedName } from '../common/translated-name'
import { ticketCategories, ticketLabels } from './tables'

export const categoryRecord = record(ticketCategories, translatedName)
export const labelRecord = record(ticketLabels, translatedName)

/** Categories and labels have the same fields. */
export type TicketClass = RecordFrom<typeof categoryRecord>

const options = {
  fields: ['is_visible'],
  carriers: carriers.ticket_classes,
  search: ['name'],
  filters: ['is_visible'],
  inPickers: { is_visible: true },
  ...readsTranslatedName,
} as const

/**
 * Categories and labels differ in the right that their deletion needs.
 */
export default [
  ...resource('modules/hd/members/categories', categoryRecord, {
    ...options,
    rights: { delete: 'hd_delete_categories' },
  }),
  ...resource('modules/hd/members/labels', labelRecord, { ...options, rights: { delete: 'hd_delete_labels' } }),
  ...resource('modules/hd/users/categories', categoryRecord, {
    for: 'user',
    methods: ['list'],
    fields: [],
    search: ['name'],
    // Customers do not get hidden categories, whatever their query asks for.
    scope: () => eq(ticketCategories.is_visible, true),
  }),
]
