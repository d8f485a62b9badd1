import { watchEffect } from 'vue'
import type { Router } from 'vue-router'
import { t } from '../i18n'
import { settingOf } from '../stores/settings'

const subtitleOf = (module: string | undefined) => {
  const key = `seo.${module}_subtitle`
  const subtitle = t(key)
  return subtitle === key ? undefined : subtitle
}

/** Updates the browser's title when the page, the tenant's name or the language changes. */
export const followTitle = (router: Router) =>
  watchEffect(() => {
    const name = settingOf('general.app_name')
    const subtitle = subtitleOf(router.currentRoute.value.meta.module)
    if (name) document.title = subtitle ? `${name} | ${subtitle}` : name
  })
