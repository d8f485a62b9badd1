import { sql } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report'
import { items } from '../../items/tables'
import { suppliers } from '../../suppliers/tables'
import { isPublished, type Kind } from '../kinds'

export const forPurchasers = { can: 'pms_view_reports' } as const

/** The documents that reports count: published, in the branch, dated within the period, and of members whom the caller may see. */
export const counted = (scope: ReportScope, kind: Kind) => {
  const { table } = kind
  return sql`${isPublished(kind)} and ${scope.branch(table.branch_id)} and ${scope.during(table.start_date)}
    and ${scope.filtered(table)} and ${scope.member(table.member_id)}`
}

/**
 * The lines of documents in the company's currency. An amount is the line's value after its own discount and before
 * tax. A tax that was typed as an amount is converted into a rate.
 */
export const linesOf = ({ table, lineTable: line }: Kind, where: ReturnType<typeof counted>) => sql`(
  select ${table.id} as document_id, ${table.supplier_id}, ${suppliers.name} as supplier_name,
    coalesce(${items.name}, ${line.name}) as item_name, ${line.quantity},
    ${line.currency_total_amount} - ${line.currency_discount} as amount, ${line.currency_tax} as tax,
    case when ${line.percentage_tax} then ${line.tax_value} when ${line.tax_amount} = 0 then 0
      else coalesce(round(100 * ${line.tax_amount} / nullif(${line.total_amount} - ${line.discount_amount}, 0), 2), 100)
    end as tax_value
  from ${line} join ${table} on ${table.id} = ${line.invoice_id}
    join ${suppliers} on ${suppliers.id} = ${table.supplier_id} left join ${items} on ${items.id} = ${line.item_id}
  where ${where})`

/** The lines that a report counts. The columns for supplier and item have the names by which the report filters. */
export const countedLines = (scope: ReportScope, kind: Kind) =>
  linesOf(
    kind,
    sql`${counted(scope, kind)} and ${scope.containing([suppliers.name], 'supplier_name')}
      and ${scope.containing([items.name, kind.lineTable.name], 'item_name')}`,
  )
