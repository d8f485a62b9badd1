import { t } from '@/core/i18n'

/** A message key's text, with the remark that the field may stay empty. */
export const optional = (label: string) => `${t(label)} (${t('shared.optional')})`
