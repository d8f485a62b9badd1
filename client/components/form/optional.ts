import { t } from '@/core/i18n'

/** The text of a message key, followed by "(optional)". */
export const optional = (label: string) => `${t(label)} (${t('shared.optional')})`
