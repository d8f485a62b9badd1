import { until } from '@vueuse/core'
import type { NavigationGuardWithThis, RouteLocationNormalized, RouteMeta, Router } from 'vue-router'
import { endProgress, startProgress } from '@/components/feedback/progress'
import { resolveTenancyRoute } from '@/modules/tenancy/resolve-route'
import { build } from '../build'
import { t } from '../i18n'
import { useAuthStore } from '../stores/auth'
import { useDialogsStore } from '../stores/dialogs'
import { useTenantStore } from '../stores/tenant'
import { loadLayout } from './layouts'
import { loadPageMessages, localeGuard } from './locale'
import { useRouteLoader } from './route-loader'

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

/** Whether the one who is logged in has the apps and rights that a page asks for. */
export const mayOpen = ({ requiresAuth, display_apps: apps, permissions }: RouteMeta) => {
  const auth = useAuthStore()
  if (!requiresAuth || auth.isOwner) return true

  const has = (app: string) => (auth.customer ? useTenantStore().$hasAnyApp(app) : auth.member?.apps?.includes(app))
  return (!apps || apps.some(has)) && (!permissions || auth.$can(...permissions))
}

const memberAccessGuard: Guard = ({ meta }) => (mayOpen(meta) ? undefined : { name: 'unauthorized' })

/** What a page needs beside its own code. */
const loadSurroundings = (to: RouteLocationNormalized) =>
  Promise.all([loadLayout(to.meta.layout), loadPageMessages(to)])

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

  if (build.isWeb) router.beforeEach(startProgress)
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
