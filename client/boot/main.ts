import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { changeLocale, storedLocale } from '@/core/i18n'
import { installMixin } from '@/core/mixin'
import { router } from '@/core/router'
import { routeRecord } from '@/core/router/app-module'
import { followTitle } from '@/core/router/title'
import App from './App.vue'
import { installGlobals } from './globals'
import { installGuards } from './guards'
import { routes } from './routes'
import '@/core/styles/index.css'

const start = async () => {
  // Written out in full, so that the build for browsers leaves out the phone's code.
  if (import.meta.env.VITE_TARGET === 'mobile') await (await import('@/core/platform/phone')).enterShell()
  await changeLocale(storedLocale())

  for (const route of routes) router.addRoute(routeRecord(route))
  installGuards(router)

  const app = createApp(App).use(createPinia()).use(router)
  installMixin(app)
  installGlobals(app)
  app.mount('#app')
  followTitle(router)
}

/** In both languages, because without the texts the user's language is not known. */
const reportFailedStart = () => {
  const button = document.createElement('button')
  button.textContent = 'Try again · حاول مرة أخرى'
  button.onclick = () => location.reload()
  document.getElementById('app')!.append('Quorvantis could not be loaded. · تعذر تحميل النظام. ', button)
}

start().catch(failure => {
  console.error(failure)
  reportFailedStart()
})
