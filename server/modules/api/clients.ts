/*
 * Lets a super admin keep the keys and permissions of outside programs. Listing, creating and
 * deleting come from `resource`, while the two endpoints of its own go through `change`, which
 * locks the row before it works out new values from it. Rights are stored as one flat list and
 * split by `rightsOf` wherever they are compared with those of the caller.
 */
import { accessKey, allPermissionKeys, appRegistry } from '@contract/apps'
import { count, eq } from 'drizzle-orm'
import { randomBytes } from 'node:crypto'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { post, put } from '../../core/endpoint'
import { asId, asList } from '../../core/query'
import { record, type RecordFrom } from '../../core/record'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { refuseChanged, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { seal, unseal } from '../../core/sealed'
import { checkRightsChange, mayChangeRights } from '../team/rights'
import { apiClients } from './tables'
import { texts } from './texts'

const path = 'modules/settings/api/clients'
const most = 10
const can = 'superAdmin'

type Row = typeof apiClients.$inferSelect

const apps = Object.values(appRegistry).map(({ key }) => key as string)
/**
 * One access key for each app and every permission key. `setPermissions` refuses whatever is not
 * in here.
 */
const known = new Set<string>([...apps.map(accessKey), ...allPermissionKeys])

/**
 * Splits the flat list into the shape that the rights checks take. With an app `pms`,
 * `['access_pms', 'x']` becomes apps `['pms']` and permissions `['x']`. An access key of an app
 * outside the registry appears in neither part.
 */
const rightsOf = (permissions: string[]) => ({
  apps: apps.filter(app => permissions.includes(accessKey(app))),
  permissions: { all: permissions.filter(key => !key.startsWith('access_')) },
})

/** With the key somebody has all rights of the program. So only a caller who has all these rights himself sees it. */
const privateKey = (context: Context, rows: Row[]) =>
  rows.map(row =>
    mayChangeRights(context, undefined, rightsOf(row.permissions)) ? String(unseal(row.private_key) ?? '') : '',
  )

const clientRecord = record(apiClients, { private_key: privateKey })

export type ApiClient = RecordFrom<typeof clientRecord>

const newKey = () => seal(randomBytes(20).toString('hex'))

const change = async (context: Context, values: (client: Row) => Partial<Row>) => {
  const { db, params } = context
  const id = asId(params.id) ?? 0
  // The lock makes a second change of the same client wait, so `values` checks rights against the
  // row that is then overwritten.
  const [before] = await db.select().from(apiClients).where(eq(apiClients.id, id)).for('update')
  if (!before) throw notFound()
  refuseChanged(context.body, before)
  return done(context, 'updated', await updateRow(context, clientRecord, before, values(before)))
}

const regenerate = (context: Context) =>
  change(context, ({ permissions }) => {
    checkRightsChange(context, undefined, rightsOf(permissions))
    return { private_key: newKey() }
  })

const setPermissions = (context: Context) => {
  const sent = asList(context.body.permissions)
  // Entries may be plain keys or objects with a `permission_key`; duplicates collapse, so `['a', {
  // permission_key: 'a' }]` is stored as `['a']`.
  const permissions = [...new Set(sent.map(entry => String(entry?.permission_key ?? entry)))]
  if (!permissions.every(key => known.has(key))) throw invalid({ permissions: 'wrong' })
  return change(context, before => {
    checkRightsChange(context, rightsOf(before.permissions), rightsOf(permissions))
    return { permissions }
  })
}

export default [
  ...resource(path, clientRecord, {
    methods: ['list', 'get', 'create', 'delete'],
    fields: [],
    rights: { view: can, create: can, delete: can },
    complete: (_, values) => (values.private_key = newKey()),
    check: async context => {
      // Must come before the count: otherwise two requests at once could both count 9 clients and
      // both add one.
      await takeTurns(context, 'api clients')
      const [{ total }] = await context.db.select({ total: count() }).from(apiClients)
      if (total >= most) throw new Refusal(409, texts.most_api_clients)
    },
  }),
  post(`${path}/{id}/regenerate`, regenerate, { can }),
  put(`${path}/{id}/permissions`, setPermissions, { can }),
]
