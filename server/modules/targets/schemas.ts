/*
 * Serves commission schemas and the rules inside them. Rules have a path below their schema, and
 * the schema in the path decides both which rules are found and where a new one is stored.
 * Deleting a rule goes through its resource, while creating and changing share one post that tells
 * them apart by the id.
 */
import { asc, eq, inArray } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import { done } from '../../core/answers'
import { reshaped } from '../../core/asking'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { resource } from '../../core/resource'
import { commissionRecord, schemaRecord } from './record'
import { commissions, commissionSchemas, targets } from './tables'
import { belowZero, manage, managing } from './targets'
import { texts } from './texts'

const path = 'modules/crm/target-commission-schemas'
const rulesPath = `${path}/{schema}/commissions`

const schemas = resource(path, schemaRecord, {
  fields: ['name', 'type'],
  search: ['name'],
  order: [asc(commissionSchemas.id)],
  rights: { ...managing, view: manage },
  // Whoever has a target with this schema earns by it.
  earnings: ({ db, member }) =>
    inArray(
      commissionSchemas.id,
      db.select({ id: targets.schema_id }).from(targets).where(eq(targets.representative_id, member!.id)),
    ),
})

/**
 * Finds the schema of the path through its own resource, passing on the purpose, so access to
 * rules follows access to their schema.
 */
const schemaId = async (context: Context, purpose?: Purpose) =>
  (await schemas.row(context, context.params.schema, purpose)).id

/**
 * Offers only delete as an endpoint; saveRule calls its create and update directly, so the checks
 * below hold there as well.
 */
const rules = resource(rulesPath, commissionRecord, {
  methods: ['delete'],
  fields: ['rule', 'reference', 'rule_from', 'rule_to', 'type', 'amount'],
  scope: async (context, purpose) => eq(commissions.schema_id, await schemaId(context, purpose)),
  rights: managing,
  // The schema is taken from the path and not from the body, and must be one that the caller may
  // update.
  complete: async (context, values) => (values.schema_id = await schemaId(context, 'update')),
  // The stored rule is completed with the values sent, so a change of one end is checked against
  // the other. For a rule between 10 and 50, a rule_to of 5 is refused, while 10 passes. The ends
  // matter only for between.
  check(_context, values, before) {
    const { rule, rule_from = 0, rule_to = 0 } = { ...before, ...values }
    if (rule === 'between' && rule_to < rule_from) return { rule_to: texts.ends_too_early }
    return belowZero(values, ['rule_from', 'rule_to', 'amount'])
  },
})

/** A rule that has not been saved yet has a text as its id. */
const saveRule = async (context: Context) => {
  const { id } = context.body
  // The id is taken out, as it only chooses between the two ways below.
  const rule = reshaped(context.body, ({ id: _, ...sent }) => sent)
  return typeof id === 'number'
    ? done(context, 'updated', await rules.update(context, id, rule))
    : done(context, 'created', await rules.create(context, rule))
}

export default [...schemas, ...rules, post(rulesPath, saveRule, { can: manage })]
