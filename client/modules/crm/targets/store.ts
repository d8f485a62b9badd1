/*
 * Keeps the CRM's targets, their items and the commission schemas in three collections, and adds
 * the requests that go beyond plain reading and saving. Commissions have no collection here: both
 * commission methods reach them through the path of their schema, so neither works without a
 * schema id.
 */
import type {
  CrmTarget,
  CrmTargetCommission,
  CrmTargetCommissionSchema,
  CrmTargetItem,
} from '@server/modules/targets/record'
import type { MemberTargetProgress } from '@server/modules/targets/targets'
import type { AnyRecord, Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export const targetsPart = storePart(
  {
    targets: collection<CrmTarget>(),
    target_items: collection<CrmTargetItem>({ path: '/targets/{target_id}/items' }),
    target_commission_schemas: collection<CrmTargetCommissionSchema>(),
  },
  ({ targets, target_commission_schemas: schemas }) => {
    const rulesOf = (schema: Id) => schemas.at(`/${schema}/commissions`)
    return {
      storeTargetBulk: (request: AnyRecord) => targets.send('/bulk', request),
      exportTargets: (request: AnyRecord) => targets.exportFile(request),
      getMemberTarget: () => targets.read<MemberTargetProgress>('/member'),
      // A rule with `schema_id` 5 is sent to `/5/commissions` below the schemas, and the caller
      // gets the commission itself, unwrapped from `data`.
      storeOrUpdateTargetCommission: async (rule: AnyRecord) =>
        (await rulesOf(rule.schema_id).send<{ data: CrmTargetCommission }>('', rule)).data,
      deleteTargetCommission: (schema: Id, id: Id) => rulesOf(schema).destroy(id, true, { crudUpdate: false }),
    }
  },
)
