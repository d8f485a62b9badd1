import type { PermissionKey } from './apps'

/** One right allows deleting all suppliers, the other only those that other members have entered. */
export const mayDeleteSupplier = (
  can: (key: PermissionKey) => boolean,
  member: number | undefined,
  supplier: { member_id: number | null },
) => can('common_delete_suppliers') || (supplier.member_id !== member && can('common_delete_all_suppliers'))
