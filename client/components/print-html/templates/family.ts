import { t } from '@/core/i18n'

/**
 * A kind of templates that members write. Kinds differ in how their tags are written, in their labels, and in what
 * their tables and texts can show. So a template of one kind must never be read as another.
 */
export interface TemplateFamily {
  tagClass: string
  typeAttribute: string
  /** The type of variables without a type. */
  plainType: string
  /** The label of a variable without its own label. */
  variableLabel(path: string): string
  /** The name of a column in the table editor. */
  columnLabel(path: string, column: string): string
  /** The message key for the name of a column in print, or the name itself. */
  heading(column: string): string
  /** Supports settings, pictures, times, paragraphs, and columns and colors chosen by the tenant. */
  rich?: boolean
  /** The message keys for the editor. */
  texts: { body: string; header: string; footer: string; watermark: string; table: string }
}

export const printableFamily: TemplateFamily = {
  tagClass: 'ptv',
  typeAttribute: 'data-datatype',
  plainType: 'text',
  variableLabel: path => t(`prints.tv_${path}`),
  columnLabel: (path, column) => t(`prints.ptv_${path}.${column}`),
  heading: column => `shared.${column}`,
  rich: true,
  texts: {
    body: 'shared.template',
    header: 'shared.template_header_image',
    footer: 'shared.template_footer_image',
    watermark: 'shared.template_watermark_image',
    table: 'shared.printable_template_table_editor',
  },
}

export const contractFamily: TemplateFamily = {
  tagClass: 'cctv',
  typeAttribute: 'data-dtype',
  plainType: 'string',
  variableLabel: path => t(`crm.template_vars_${path}`),
  columnLabel: (path, column) => t(`crm.cctv_${path}.${column}`),
  heading: column => `crm.${column}`,
  texts: {
    body: 'crm.template',
    header: 'crm.contract_header_image',
    footer: 'crm.contract_footer_image',
    watermark: 'crm.contract_watermark_image',
    table: 'crm.contract_template_table_editor',
  },
}

export const hrContractFamily: TemplateFamily = {
  ...contractFamily,
  variableLabel: path => t(`hr.template_vars_${path}`),
  heading: column => column,
  texts: {
    body: 'hr.template',
    header: 'hr.contract_header_image',
    footer: 'hr.contract_footer_image',
    watermark: 'hr.contract_watermark_image',
    table: 'hr.contract_template_table_editor',
  },
}
