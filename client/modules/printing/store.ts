/*
 * Gives access to the printable templates through a single collection, registered under explicit
 * singular and plural names.
 */
import type { PrintableTemplate } from '@server/modules/printing'
import { appStore, collection } from '@/core/store'

export type { PrintableTemplate }

/** The templates that members design themselves. */
export const usePrintsStore = appStore('common-prints', 'modules/common', {
  templates: collection<PrintableTemplate>({ path: '/printable-templates' }).named(
    'PrintableTemplate',
    'PrintableTemplates',
  ),
})
