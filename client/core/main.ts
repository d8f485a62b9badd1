import { createPinia } from 'pinia'
import { createApp } from 'vue'
import Loading from '@/components/feedback/Loading.vue'
import { tooltip } from '@/components/feedback/tooltip'
import FmImg from '@/components/files/FmImg.vue'
import Pagination from '@/components/list/Pagination.vue'
import AppPage from '@/components/page/AppPage.vue'
import EmptiableContent from '@/components/page/EmptiableContent.vue'
import ValidateInput from '@/components/page/ValidateInput.vue'
import App from './App.vue'
import { changeLocale, storedLocale } from './i18n'
import { installMixin } from './mixin'
import { router } from './router'
import { followTitle } from './router/title'
import './styles/index.css'

const start = async () => {
  // Named in full, so that the browser's build leaves the phone's code out.
  if (import.meta.env.VITE_TARGET === 'mobile') await (await import('./platform/phone')).enterShell()
  await changeLocale(storedLocale())

  const app = createApp(App).use(createPinia()).use(router)
  installMixin(app)
  app
    .component('AppPage', AppPage)
    .component('Loading', Loading)
    .component('EmptiableContent', EmptiableContent)
    .component('FmImg', FmImg)
    .component('ValidateInput', ValidateInput)
    .component('Pagination', Pagination)
    .directive('tooltip', tooltip)
    .mount('#app')
  followTitle(router)
}

/** Both languages, since without the texts there is no telling which one to speak. */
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
