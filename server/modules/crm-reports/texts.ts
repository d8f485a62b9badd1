import type { Words } from '../../core/texts'

/** The column names of the spreadsheets. */
export const fieldNames: Record<string, Words> = {
  call_id: ['Action ID', 'رقم الإجراء'],
  result: ['Result', 'النتيجة'],
  other_clients: ['Other Customers', 'باقي العملاء'],
  crm_calls_count: ['Calls', 'المكالمات'],
  crm_visits_count: ['Visits', 'الزيارات'],
  first_sales: ['First Sales', 'المبيعات الأولى'],
  first_collection: ['First Sales Collection', 'تحصيل المبيعات الأولى'],
  renewal_sales: ['Renewal Sales', 'مبيعات التجديد'],
  renewal_collection: ['Renewal Sales Collection', 'تحصيل مبيعات التجديد'],
  over_all_sales: ['Overall Sales', 'إجمالي المبيعات'],
  over_all_collection: ['Overall Collection', 'إجمالي التحصيل'],
  total_customers: ['Total Customers', 'إجمالي العملاء'],
  new_customers: ['New Customers', 'العملاء الجدد'],
  quotations: ['Quotations', 'عروض الأسعار'],
  last_due_date: ['Last Due Date', 'آخر تاريخ استحقاق'],
}
