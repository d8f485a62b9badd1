import type { CrudFormField } from '@/components/form/fields'

/** An archived record is no longer offered for new tasks. */
export const archivedField: CrudFormField<'archived'> = {
  key: 'archived',
  label: 'shared.archived',
  type: 'switch',
  hint: 'shared.archive_and_disable_from_begin_used',
  defaultValue: false,
}
