/*
 * Assembles the endpoints of the common app and exports them together with its needs and its
 * sample. Larger resources come from their own modules, while shipping companies, tags and named
 * records are declared here. Shipping companies and named records are each declared in two parts
 * on one path, because reading and changing them follow different options.
 */
import { carriers, carriersOfGroup } from '@contract/carriers'
import { eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { refusalOf } from '../../core/endpoint'
import { invalid } from '../../core/refusal'
import { equals, resource } from '../../core/resource'
import { plainOf } from '../../core/search'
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

/**
 * Serves as the scope of the list: without a group the request is refused, so entries of different
 * groups are not mixed in one answer.
 */
const inGroup = ({ query }: Context) => {
  if (!query.group) throw invalid({ group: 'required' })
  return eq(namedRecords.group, String(query.group))
}

/** The entries of a picker belong to the records that carry them, and each group to others. */
const checkCarriers = (context: Context, group: unknown) => {
  // `refusalOf` hands the refusal back instead of throwing it. The carriers depend on the group,
  // so they can only be looked up once the group is known.
  const refusal = refusalOf(context, { path: at('named-records'), ...carriersOfGroup(group) })
  if (refusal) throw refusal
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
    carriers: carriers.shipping_companies,
    search: ['name'],
    where: { company_id: id => equals(shippingCompanies.id, id) },
  }),
  ...resource(at('shipping-companies'), shippingCompanies, {
    methods: ['create', 'update', 'delete'],
    fields: ['name'],
    app: 'ot',
    carriers: carriers.shipping_companies,
  }),

  ...resource(at('tags'), tags, {
    methods: ['list', 'delete'],
    fields: [],
    carriers: carriers.tags,
    search: ['name'],
    order: [plainOf(tags.name)],
  }),

  ...resource(at('named-records'), namedRecords, {
    methods: ['list'],
    fields: [],
    search: ['name'],
    scope: inGroup,
    order: [plainOf(namedRecords.name)],
  }),
  ...resource(at('named-records'), namedRecords, {
    methods: ['create', 'delete'],
    fields: ['group', 'name'],
    // This yields no field errors, since a refusal is thrown.
    check: (context, { group }) => checkCarriers(context, group),
    // A deletion takes the group from the entry itself and so meets the same condition as a
    // creation. The check has to precede the delete.
    async remove(context, { id, group }) {
      checkCarriers(context, group)
      await context.db.delete(namedRecords).where(eq(namedRecords.id, id))
    },
  }),
]

export default defineApp({ endpoints, needs, sample })
