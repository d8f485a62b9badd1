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

/**
 * Waits until the tenant is found, which also restores the session. Without a tenant, the pages for choosing one are
 * shown.
 */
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

/** An unknown address may belong to an app whose routes are not loaded yet. */
const appAddressGuard = (router: Router, loadApps: () => Promise<void>): Guard => {
  let latest: RouteLocationNormalized
  return async to => {
    latest = to
    if (to.name !== 'e404') return
    // The error page needs texts, so it waits for them.
    await loadApps().finally(localeGuard)
    // If another navigation has started in the meantime, the router would still follow this redirect.
    if (latest === to && router.resolve(to.fullPath).name !== 'e404') return to.fullPath
  }
}

/** Offers to reload the client, because a newer version may have replaced the page's code. */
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

/** Whether a page is being opened. If that fails, the router reports it. */
let isOpening = false
let isPartReported = false

/** Forms, pickers and charts load their code when they are first used. Without this, their place would just stay empty. */
const reportFailedPart = () => {
  if (isOpening || isPartReported) return
  isPartReported = true
  useDialogsStore().add({
    title: t('shared.part_load_failed'),
    content: t('shared.part_load_failed_message'),
    positiveText: t('shared.try_again'),
    accept: () => location.reload(),
    decline: () => (isPartReported = false),
    closable: false,
  })
}

export const installGuards = (router: Router) => {
  const { setLoading } = useRouteLoader()
  window.addEventListener('vite:preloadError', reportFailedPart)

  // The login page does not need the apps, so their routes are added later.
  let added = false
  const loadApps = async () => {
    const { apps } = await import('@/modules')
    if (!added) addApps(router, apps)
    added = true
  }
  /** Loads everything else that a page needs besides its own code. */
  const loadSurroundings = (to: RouteLocationNormalized) =>
    Promise.all([loadLayout(to.meta.layout), loadPageMessages(to), to.meta.requiresAuth && loadApps()])

  router.beforeEach((to, from) => to.path === from.path || mayLeavePage())
  router.beforeEach(() => void (isOpening = true))
  if (build.isWeb) router.beforeEach(startProgress)
  router.beforeEach(appAddressGuard(router, loadApps))
  router.beforeEach(localeGuard)
  router.beforeEach(tenantSessionGuard)
  router.beforeEach(memberAccessGuard)
  if (build.isMobile) router.beforeEach(() => setLoading(true))
  // Started here, so that it runs at the same time as loading the page's code.
  router.beforeEach(to => void loadSurroundings(to).catch(() => {}))
  router.beforeResolve(async to => void (await loadSurroundings(to)))

  const finish = () => {
    isOpening = false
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
