/**
 * Other words that people use for an app or search in it, if neither its title nor its pages contain them. In both
 * languages.
 */
export const otherNames: Record<string, string> = {
  crm_app: 'sales leads customers follow-up deals مبيعات عملاء متابعة عميل مكالمة زيارة خطة',
  expenses_app: 'spending receipts petty cash نثرية مصاريف',
  quotations_app: 'offers estimates proposals عروض أسعار',
  hms_app: 'hotels travel trips rooms packages فنادق سفر رحلات غرف فندق غرفة رحلة حجز',
  hd_app: 'support tickets complaints customer service دعم تذاكر شكاوى تذكرة شكوى',
  ems_app: 'newsletter mailing campaigns marketing نشرة حملات تسويق',
  social_media_app: 'facebook messenger chat conversations فيسبوك محادثات',
  invoices_app: 'bills billing credit notes returns فواتير مرتجعات فاتورة بيع',
  pos_app: 'till cash register cashier counter shop kitchen restaurant كاشير صندوق مطعم مطبخ بيع محل',
  pms_app: 'buying suppliers orders procurement شراء موردين مورد',
  wsm_app: 'stock inventory goods stores مخزون بضاعة جرد مستودع صنف',
  prod_app: 'manufacturing factory workshop bill of materials تصنيع مصنع ورشة',
  quality_app: 'inspection reviews defects فحص عيوب',
  gf_app: 'money cash bank payments checks cheques نقدية بنك مدفوعات شيكات كاش خزنة',
  ga_app: 'accounting bookkeeping ledger journal balance sheet vat محاسبة قيود ميزانية',
  ams_app: 'equipment depreciation fixed assets أصول إهلاك معدات',
  hr_app:
    'employees staff payroll wages leave vacation holidays hiring موظفين رواتب إجازات توظيف موظف راتب مرتب إجازة حضور دوام',
  afs_app: 'repairs maintenance warranty service صيانة ضمان إصلاح',
  ot_app: 'shipping shipments delivery packages tracking شحن توصيل تتبع شحنة طرد طلبية',
  ecom_app: 'online shop store e-commerce products coupons discount code banner متجر تسوق منتجات أونلاين كود خصم طلبية',
  real_estates_app: 'property apartments houses flats units عقار شقق وحدات شقة عمارة',
  pbs_app:
    'tables restaurant cafe meeting rooms seats floor plan reservations party حجز طاولات قاعات طاولة قاعة مطعم كافيه ترابيزة حفلة',
  lms_app: 'school courses training students lessons مدرسة دورات تدريب طلاب دورة طالب درس',
  tm_app: 'to-do projects time tracking board مهام مشاريع وقت مهمة مشروع مؤقت لوحة',
  opsi_app: 'yearly plan planner budget forecast خطة موازنة',
  sfs_app: 'survey questionnaire feedback registration استبيان استمارة تسجيل',
  web_app: 'site page builder homepage موقع صفحات',
  shared_app: 'items price lists branches customers suppliers أصناف أسعار فروع',
  team_app: 'members users rights permissions roles أعضاء مستخدمين صلاحيات',
}
