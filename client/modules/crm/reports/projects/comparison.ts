import { bars } from '@/components/charts/builders'
import { t } from '@/core/i18n'

/** Two bars for each row: the expected value of its projects, and the value of their last quotations. */
export const expectedAndActual =
  <Row extends { total_expected: number; total_actual: number }>(nameOf: (row: Row) => string | number | null) =>
  ({ data: rows }: { data: Row[] }) =>
    bars(
      rows.map(row => String(nameOf(row) || t('shared.unknown'))),
      [
        { name: t('shared.estimated'), data: rows.map(row => row.total_expected) },
        { name: t('shared.actual'), data: rows.map(row => row.total_actual) },
      ],
      { figures: 'money' },
    )
