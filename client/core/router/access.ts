import type { RouteMeta, RouteParamsRaw, Router } from 'vue-router'
import { useAuthStore } from '../stores/auth'
import { useTenantStore } from '../stores/tenant'

/** Whether the logged-in user has the apps and rights for a page. */
export const mayOpen = ({ requiresAuth, display_apps: apps, permissions }: RouteMeta) => {
  const auth = useAuthStore()
  if (!requiresAuth || auth.isOwner) return true

  const has = (app: string) => (auth.customer ? useTenantStore().$hasAnyApp(app) : auth.member?.apps?.includes(app))
  return (!apps || apps.some(has)) && (!permissions || auth.$can(...permissions))
}

/** Whether he could open the page of a link. */
export const leadsTo = (router: Router, link: { name: string; params?: RouteParamsRaw }) =>
  router.hasRoute(link.name) && mayOpen(router.resolve(link).meta)
