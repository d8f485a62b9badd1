/**
 * Code, English name and Arabic name. An account belongs below the one with the longest code with which its own code
 * begins.
 */
export const chart = {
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

/**
 * The keys of the chart, not its codes: `accounts.role` holds 'walkIn', while '1230' is the code.
 * `satisfies` checks the entries without widening the keys to string, which a type annotation
 * would do. Renaming a key changes this type but neither the roles already stored nor role names
 * inside SQL text, which the compiler does not check. Codes decide the tree: '1230' begins with
 * '1', '12' and '123', so it belongs below `customers`, the longest match. A new code that is the
 * beginning of existing ones therefore comes between them and their present parent.
 */
export type Role = keyof typeof chart
