import { until } from '@vueuse/core'
import type { NavigationGuardWithThis, RouteLocationNormalized, Router } from 'vue-router'
import { endProgress, startProgress } from '@/components/feedback/progress'
import { resolveTenancyRoute } from '@/modules/tenancy/resolve-route'
import { build } from '@/core/build'
import { t } from '@/core/i18n'
import { mayOpen } from '@/core/router/access'
import { addApps } from '@/core/router/registered'
import { useAuthStore } from '@/core/stores/auth'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useTenantStore } from '@/core/stores/tenant'
import { mayLeavePage } from '@/core/unsaved'
import { loadLayout } from './layouts'
import { loadPageMessages, localeGuard } from '@/core/router/locale'
import { useRouteLoader } from '@/core/router/route-loader'

type Guard = NavigationGuardWithThis<undefined>

/** Waits for the tenant lookup, which also restores the session. Without a tenant the tenancy pages take over. */
const tenantSessionGuard: Guard = async to => {
  const tenancy = useTenantStore()
  const auth = useAuthStore()
  await until(() => tenancy.fetching).toBe(false)
  if (!tenancy.tenant) return

  const required = resolveTenancyRoute(tenancy.tenant, to.name)
  if (required) return { name: required }
  if (to.meta.requiresAuth && !auth.loggedIn) return { name: 'auth-login' }
  if (to.meta.requiresGuest && auth.loggedIn) return { name: 'home' }
}

const memberAccessGuard: Guard = ({ meta }) => (mayOpen(meta) ? undefined : { name: 'unauthorized' })

/** An address that is not known may be an app's. */
const appAddressGuard = (router: Router, loadApps: () => Promise<void>): Guard => {
  let latest: RouteLocationNormalized
  return async to => {
    latest = to
    if (to.name !== 'e404') return
    // A failure is told in words, so it waits for the texts.
    await loadApps().finally(localeGuard)
    // The router would follow the redirect even of a navigation that another one has overtaken.
    if (latest === to && router.resolve(to.fullPath).name !== 'e404') return to.fullPath
  }
}

/** Offers to load the whole client anew, since a newer release may have replaced the code of the page. */
const reportFailedPage = (router: Router, to: RouteLocationNormalized) => {
  const pageBehind = router.currentRoute.value.matched.length > 0
  useDialogsStore().add({
    title: t('shared.page_load_failed'),
    content: t('shared.page_load_failed_message'),
    positiveText: t('shared.try_again'),
    accept: () => location.assign(router.resolve(to.fullPath).href),
    decline: pageBehind ? () => {} : undefined,
    closable: false,
  })
}

export const installGuards = (router: Router) => {
  const { setLoading } = useRouteLoader()

  // The login page does without the apps, however many there are.
  let added = false
  const loadApps = async () => {
    const { apps } = await import('@/modules')
    if (!added) addApps(router, apps)
    added = true
  }
  /** What a page needs beside its own code. */
  const loadSurroundings = (to: RouteLocationNormalized) =>
    Promise.all([loadLayout(to.meta.layout), loadPageMessages(to), to.meta.requiresAuth && loadApps()])

  router.beforeEach((to, from) => to.path === from.path || mayLeavePage())
  if (build.isWeb) router.beforeEach(startProgress)
  router.beforeEach(appAddressGuard(router, loadApps))
  router.beforeEach(localeGuard)
  router.beforeEach(tenantSessionGuard)
  router.beforeEach(memberAccessGuard)
  if (build.isMobile) router.beforeEach(() => setLoading(true))
  // Begun here, so that they load at the same time as the page's code.
  router.beforeEach(to => void loadSurroundings(to).catch(() => {}))
  router.beforeResolve(async to => void (await loadSurroundings(to)))

  const finish = () => {
    if (build.isWeb) endProgress()
    else setTimeout(setLoading, 1500, false)
  }
  router.afterEach(finish)
  router.onError((failure, to) => {
    finish()
    console.error(failure)
    reportFailedPage(router, to)
  })
}
