import { inArray, isNotNull } from 'drizzle-orm'
import { readOnce, type Context } from '../../core/context'
import { freeCodes } from './codes'
import { accounts } from './tables'

/**
 * Code, English name and Arabic name. An account belongs below the one with the longest code with which its own code
 * begins.
 */
const chart = {
  assets: ['1', 'Assets', 'الأصول'],
  fixedAssets: ['11', 'Fixed Assets', 'الأصول الثابتة'],
  equipment: ['111', 'Equipment', 'المعدات'],
  depreciated: ['119', 'Accumulated Depreciation', 'مجمع الإهلاك'],
  currentAssets: ['12', 'Current Assets', 'الأصول المتداولة'],
  treasuries: ['121', 'Treasuries', 'الخزائن'],
  banks: ['122', 'Banks', 'البنوك'],
  customers: ['123', 'Customers', 'العملاء'],
  walkIn: ['1230', 'Walk-in Customers', 'عملاء نقديون'],
  inventory: ['124', 'Inventory', 'المخزون'],
  checksIn: ['125', 'Checks under Collection', 'شيكات تحت التحصيل'],
  vatIn: ['126', 'VAT on Purchases', 'ضريبة القيمة المضافة على المشتريات'],
  taxPrepaid: ['127', 'Prepaid Tax', 'ضرائب مدفوعة مقدمًا'],
  production: ['128', 'Work in Progress', 'إنتاج تحت التشغيل'],

  liabilities: ['2', 'Liabilities', 'الخصوم'],
  currentLiabilities: ['21', 'Current Liabilities', 'الخصوم المتداولة'],
  creditors: ['211', 'Creditors', 'الدائنون'],
  suppliers: ['2111', 'Suppliers', 'الموردون'],
  checksOut: ['2112', 'Checks Payable', 'شيكات مستحقة الدفع'],
  otherCreditors: ['2113', 'Other Creditors', 'دائنون آخرون'],
  accrued: ['21131', 'Accrued Costs', 'تكاليف مستحقة'],
  vatOut: ['212', 'VAT on Sales', 'ضريبة القيمة المضافة على المبيعات'],
  taxWithheld: ['213', 'Withheld Tax', 'ضرائب مخصومة من المنبع'],
  longTermLiabilities: ['22', 'Long-term Liabilities', 'الخصوم طويلة الأجل'],

  equity: ['3', "Owner's Equity", 'حقوق الملكية'],
  capital: ['31', 'Capital', 'رأس المال'],
  opening: ['32', 'Opening Balances', 'الأرصدة الافتتاحية'],
  revaluation: ['33', 'Revaluation Surplus', 'فائض إعادة التقييم'],
  retainedEarnings: ['34', 'Retained Earnings', 'الأرباح المحتجزة'],

  income: ['4', 'Income', 'الإيرادات'],
  sales: ['41', 'Sales', 'المبيعات'],
  returns: ['42', 'Sales Returns', 'مردودات المبيعات'],
  discountGiven: ['43', 'Discounts Given', 'الخصم المسموح به'],
  shipping: ['44', 'Shipping Income', 'إيرادات الشحن'],
  discountEarned: ['45', 'Discounts Earned', 'الخصم المكتسب'],
  otherIncome: ['46', 'Other Income', 'إيرادات أخرى'],

  expenses: ['5', 'Expenses', 'المصروفات'],
  salesCost: ['51', 'Cost of Sales', 'تكلفة المبيعات'],
  costOfGoods: ['511', 'Cost of Goods Sold', 'تكلفة البضاعة المباعة'],
  purchases: ['512', 'Purchases', 'المشتريات'],
  generalExpenses: ['52', 'General and Administrative Expenses', 'المصروفات العمومية والإدارية'],
  general: ['521', 'General Expenses', 'مصروفات عامة'],
  depreciationExpenses: ['53', 'Depreciation Expenses', 'مصروفات الإهلاك'],
  depreciation: ['531', 'Depreciation', 'الإهلاك'],
  otherExpenses: ['54', 'Other Expenses', 'مصروفات أخرى'],
  exchange: ['541', 'Exchange Differences', 'فروق العملة'],
  assetResult: ['542', 'Gains and Losses on Assets', 'أرباح وخسائر الأصول'],
  productionOverheads: ['55', 'Production Overheads', 'التكاليف غير المباشرة للإنتاج'],
} as const satisfies Record<string, readonly [code: string, en: string, ar: string]>

export type Role = keyof typeof chart

const roles = Object.keys(chart) as Role[]
const codeOf = (role: Role) => chart[role][0]
const parentOf = (role: Role) => roles.findLast(other => other !== role && codeOf(role).startsWith(codeOf(other)))

/** Main accounts that have no accounts below them at first. */
const awaitingAccounts: Role[] = ['treasuries', 'banks', 'suppliers', 'longTermLiabilities', 'productionOverheads']
/** These reduce the total of the accounts around them. */
const contraAccounts: Role[] = ['depreciated', 'returns', 'discountGiven']

const accountOfRole = (role: Role) => {
  const [code, en, ar] = chart[role]
  return {
    role,
    code,
    name: { en, ar },
    is_debtor: /^[15]/.test(code) !== contraAccounts.includes(role),
    is_branch: !awaitingAccounts.includes(role) && !roles.some(other => parentOf(other) === role),
    system_account: true,
  }
}

/**
 * The ids of the standard accounts. Missing ones are made, level by level. If the company already uses a standard code
 * for its own account, the next free code is taken.
 */
export const standardAccounts = (context: Pick<Context, 'db'>) =>
  readOnce(context.db, 'standard accounts', () => completeChart(context))

const completeChart = async (context: Pick<Context, 'db'>) => {
  const { db } = context
  const columns = { role: accounts.role, id: accounts.id, code: accounts.code }
  const known = await db.select(columns).from(accounts).where(isNotNull(accounts.role))
  for (;;) {
    const ids = Object.fromEntries(known.map(({ role, id }) => [role, id])) as Record<Role, number>
    const next = roles.filter(role => !ids[role] && (!parentOf(role) || ids[parentOf(role)!]))
    if (!next.length) return ids
    const used = await db
      .select({ code: accounts.code })
      .from(accounts)
      .where(inArray(accounts.code, next.map(codeOf)))
    const isUsed = (role: Role) => used.some(({ code }) => code === codeOf(role))
    const add = async (rows: (typeof accounts.$inferInsert)[]) =>
      rows.length && known.push(...(await db.insert(accounts).values(rows).returning(columns)))
    const rowOf = (role: Role) => ({ ...accountOfRole(role), parent_id: ids[parentOf(role)!] })
    await add(next.filter(role => !isUsed(role)).map(rowOf))
    for (const role of next.filter(isUsed)) {
      const [code] = await freeCodes(
        context,
        1,
        known.find(account => account.role === parentOf(role)),
      )
      await add([{ ...rowOf(role), code }])
    }
  }
}
