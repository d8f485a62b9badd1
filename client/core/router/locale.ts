import type { RouteLocationNormalized } from 'vue-router'
import { changeLocale, loadMessages, locale, storedLocale } from '../i18n'

export const localeGuard = async () => {
  await changeLocale(storedLocale())
}

/** Pages of apps need the apps' texts, including pages that visitors can open. */
export const loadPageMessages = ({ meta }: RouteLocationNormalized) =>
  loadMessages(locale.value, meta.requiresAuth || meta.module ? 'apps' : 'first')
