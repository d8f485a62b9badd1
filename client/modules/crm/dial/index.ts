/*
 * Registers the number pad and the call logs. The pad's menu entry exists only in mobile builds,
 * but its route is registered in each build.
 */
import { build } from '@/core/build'
import type { AppSection } from '@/core/router/app-module'

export const dial: AppSection = {
  routes: [
    { path: 'dial', name: 'crm_calls_dial', title: 'crm.dial', page: () => import('./DialPage.vue') },
    { path: 'call-logs', name: 'crm_calls_logs', title: 'crm.call_logs', page: () => import('./CallLogsPage.vue') },
  ],
  menu: [
    ...(build.isMobile ? [{ key: 'crm_calls_dial', label: 'crm.dial', icon: 'th' }] : []),
    { key: 'crm_calls_logs', label: 'crm.call_logs', icon: 'history' },
  ],
}
