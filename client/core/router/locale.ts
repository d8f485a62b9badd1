import type { RouteLocationNormalized } from 'vue-router'
import { changeLocale, loadMessages, locale, storedLocale } from '../i18n'

export const localeGuard = async () => {
  await changeLocale(storedLocale())
}

/** Pages of the apps need the apps' texts, also those that visitors may open. */
export const loadPageMessages = ({ meta }: RouteLocationNormalized) =>
  loadMessages(locale.value, meta.requiresAuth || meta.module ? 'apps' : 'first')
