import { asc, eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { equals, resource } from '../../core/resource'
import areas from './areas'
import branches from './branches'
import exchangeRates from './exchange-rates'
import filters from './filters'
import notifications from './notifications'
import { needs, sample } from './seed'
import statements from './statements'
import { namedRecords, shippingCompanies, tags } from './tables'
import users from './users'

const at = (path: string) => `modules/common/resources/${path}`

const inGroup = ({ query }: Context) => {
  if (!query.group) throw invalid({ group: 'required' })
  return eq(namedRecords.group, String(query.group))
}

const endpoints = [
  ...areas,
  ...branches,
  ...exchangeRates,
  ...filters,
  ...notifications,
  ...statements,
  ...users,

  ...resource(at('shipping-companies'), shippingCompanies, {
    methods: ['list', 'get'],
    fields: [],
    search: ['name'],
    where: { company_id: id => equals(shippingCompanies.id, id) },
  }),
  ...resource(at('shipping-companies'), shippingCompanies, {
    methods: ['create', 'update', 'delete'],
    fields: ['name'],
    app: 'ot',
  }),

  ...resource(at('tags'), tags, {
    methods: ['list', 'delete'],
    fields: [],
    search: ['name'],
    order: [asc(tags.name)],
  }),

  ...resource(at('named-records'), namedRecords, {
    methods: ['list'],
    fields: [],
    search: ['name'],
    scope: inGroup,
    order: [asc(namedRecords.name)],
  }),
  ...resource(at('named-records'), namedRecords, { methods: ['create', 'delete'], fields: ['group', 'name'] }),
]

export default defineApp({ endpoints, needs, sample })
