import { getTableColumns } from 'drizzle-orm'
import { keysToSeeAll } from '../../core/access'
import type { Context } from '../../core/context'
import type { RecordType } from '../../core/record'
import { during, enteredBy, matches, resource, type ResourceOptions } from '../../core/resource'
import { attachFiles } from '../files/record'
import { byAskedMembers } from '../team/access'

const images = ['header_image', 'footer_image', 'watermark_image']

interface Family {
  /** Additional columns of the table besides `templateColumns`. */
  further?: string[]
  rights?: ResourceOptions['rights']
}

/** The endpoints for one kind of template. Its table must have the `templateColumns`. */
export const templateEndpoints = (
  path: string,
  type: RecordType,
  { further = [], rights = { delete: 'crm_delete_templates' } }: Family = {},
) => {
  const { table } = type
  const columns = getTableColumns(table)

  /** Limits the list to the templates of some members. For printing, everybody can choose among all templates. */
  const ofMembers = (_: unknown, context: Context) => byAskedMembers(context, columns.member_id, keysToSeeAll())

  return resource(path, type, {
    fields: ['name', 'content', ...further],
    search: ['name'],
    filters: ['id', ...further],
    where: {
      name: text => matches([columns.name], text),
      date_range: (range, context) => during(columns.created_at, range, context),
      records_access_type: ofMembers,
    },
    // Templates contain data that customers trust, such as the company's bank account. So only administrators can
    // change those of others.
    rights: { update: { all: 'admin' }, ...rights },
    complete: enteredBy('member_id'),
    saved: async (context, { id }, body) => {
      for (const collection of images) {
        // A page has room for one picture only.
        const ids = body[`${collection}_ids`]?.slice?.(0, 1)
        await attachFiles(context, { type: table, id }, ids, collection)
      }
    },
  })
}
