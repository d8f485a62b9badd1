/*
 * Offers printable templates, with their attached files, through the endpoints shared by all kinds
 * of templates.
 */
import { defineApp } from '../../core/app-module'
import { record, type RecordFrom } from '../../core/record'
import { attachedFiles } from '../files/record'
import { printableTemplates } from './tables'
import { templateEndpoints } from './templates'

const templateRecord = record(printableTemplates, { files: attachedFiles(printableTemplates) })

export type PrintableTemplate = RecordFrom<typeof templateRecord>

/**
 * `further` makes `target` both a writable field and a filter, besides the shared columns.
 */
export default defineApp({
  endpoints: templateEndpoints('modules/common/printable-templates', templateRecord, { further: ['target'] }),
})
