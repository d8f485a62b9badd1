import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { record, type RecordFrom } from '../../core/record'
import { during, matches, resource } from '../../core/resource'
import { attachedFiles, attachFiles } from '../files/record'
import { recordAccess } from '../team/access'
import { printableTemplates } from './tables'

const templateRecord = record(printableTemplates, { files: attachedFiles(printableTemplates) })

export type PrintableTemplate = RecordFrom<typeof templateRecord>

const images = ['header_image', 'footer_image', 'watermark_image']

/** Narrows the list to some members' templates. Whoever prints may choose among all of them. */
const ofMembers = (_: unknown, context: Context) => recordAccess(context, printableTemplates.member_id)

const endpoints = resource('modules/common/printable-templates', templateRecord, {
  fields: ['name', 'content', 'target'],
  search: ['name'],
  filters: ['id', 'target'],
  where: {
    name: text => matches([printableTemplates.name], text),
    date_range: (range, context) => during(printableTemplates.created_at, range, context),
    records_access_type: ofMembers,
  },
  rights: { delete: 'crm_delete_templates' },
  check: ({ member }, values, before) => void (before || Object.assign(values, { member_id: member!.id })),
  saved: async (context, { id }, body) => {
    for (const collection of images) {
      // One picture at most has its place on a page.
      const ids = body[`${collection}_ids`]?.slice?.(0, 1)
      await attachFiles(context, { type: printableTemplates, id }, ids, collection)
    }
  },
})

export default defineApp({ endpoints })
