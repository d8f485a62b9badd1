import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { installGlobals } from '@/boot/globals'
import { changeLocale, loadMessages, storedLocale } from '@/core/i18n'
import { installMixin } from '@/core/mixin'
import { useTenantStore } from '@/core/stores/tenant'
import '@/core/styles/index.css'
import '@/core/styles/icons.css'
import Workbench from './Workbench.vue'

/** Shows components that no test of a page covers. The address says which: `/#pickers`. */
const show = async () => {
  await changeLocale(storedLocale())
  await loadMessages(storedLocale(), 'apps')
  const app = createApp(Workbench).use(createPinia())
  installGlobals(app)
  installMixin(app)
  await useTenantStore().fetchTenantData()
  app.mount('#app')
}

// Not awaited here: files that are loaded meanwhile may need what the first one holds.
void show()
