/*
 * Arranges the figures of the overview answer into groups of cards. Each group has a usual tone
 * that a single figure can override. Figures the answer leaves out stay as cards without a value,
 * while a group without any cards is dropped at the end.
 */
import { exactSum } from '@contract/values'
import type { overview } from '@server/modules/overview'
import type { Card } from '@/components/report/description'
import type { AnswerOf } from '@/components/report/use-report'

/**
 * The fourth place overrides the group's tone, as for the bounced amount, which is danger among
 * success cards.
 */
type Figure = [label: string, value: number | undefined, icon: string, tone?: Card['tone']]

/**
 * The default in the destructuring applies the usual tone where a figure names none. Icons are
 * written without their prefix: undo becomes la-undo.
 */
const group = (usual: Card['tone'], figures: Figure[]): Card[] =>
  figures.map(([label, value, icon, tone = usual]) => ({ label, value, icon: `la-${icon}`, tone }))

/**
 * The overdue amount is reduced by the payments already made on it: 500 overdue with 120 paid
 * shows 380. The last group has one card per currency and is the only one that can be empty, so
 * the filter matters for that one.
 */
export const overviewGroups = (figures: AnswerOf<typeof overview>, ownCurrency: string) => {
  // The default lets an answer without purchasesCurrencies pass through the filter below as an
  // empty list.
  const { expenseAccounts, opponentsAccounts, purchasesCurrencies = [] } = figures
  // Purchases in the company's own currency get no card of their own here. The others are labelled
  // with the currency itself.
  const foreignPurchases = purchasesCurrencies.filter(({ currency }) => currency !== ownCurrency)
  return [
    group('success', [
      ['invoices.sales_amount', figures.sales, 'file-invoice-dollar'],
      ['invoices.bounce_amount', figures.bouncesTotal, 'undo', 'danger'],
      ['invoices.in_collection', figures.salesPaymentAmount, 'hand-holding-usd'],
      ['invoices.due_total', figures.salesDue, 'hourglass-half'],
      [
        'invoices.over_due_total',
        exactSum([figures.salesOverDue, -(figures.salesOverDuePayments ?? 0)]),
        'calendar-times',
      ],
    ]),
    group('warning', [
      ['ga.sales_cost', expenseAccounts[51]?.total_amount, 'tags'],
      ['ga.general_n_admin_expenses', expenseAccounts[52]?.total_amount, 'building'],
      ['ga.depreciation_expenses', expenseAccounts[53]?.total_amount, 'sort-amount-down'],
      ['ga.other_expenses', expenseAccounts[54]?.total_amount, 'receipt'],
    ]),
    group('primary', [
      ['pms.purchases_qty', figures.purchasesQty, 'shopping-cart'],
      ['pms.purchases_avg_cost', figures.purchasesAvgCost, 'calculator'],
      ...foreignPurchases.map(({ currency, total }): Figure => [currency, total, 'money-bill']),
    ]),
    group('info', [
      ['wsm.inventory_qty', figures.inventoryQty, 'boxes'],
      ['wsm.inventory_avg_cost', figures.inventoryAvgCost, 'warehouse'],
      ['wsm.inventory_sale_price', figures.inventoryPrice, 'tag'],
    ]),
    group('warning', [
      ['ga.suppliers', opponentsAccounts[2111]?.total_amount, 'truck'],
      ['ga.long_term_liabilities', opponentsAccounts[22]?.total_amount, 'university'],
      ['ga.other_creditor_parties', opponentsAccounts[2113]?.total_amount, 'handshake'],
    ]),
    group('text-muted', [
      ['shared.total_profit', figures.profitTotal, 'chart-line'],
      ['shared.net_profit', figures.profitNetAmount, 'star'],
    ]),
    group(
      'text',
      figures.currenciesTotals.map(({ currency, total_amount }) => [currency, total_amount, 'coins']),
    ),
  ].filter(cards => cards.length)
}
