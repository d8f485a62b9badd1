import type { Router } from 'vue-router'
import { routeRecord, type AppModule } from './app-module'

/** The name of the route above all apps. */
export const behindLogin = 'behind_login'

/** In the order of the menus. The list is complete before any page behind the login opens. */
export const apps: AppModule[] = []

export const addApps = (router: Router, added: AppModule[]) => {
  apps.push(...added)
  for (const route of added.flatMap(app => app.routes)) router.addRoute(behindLogin, routeRecord(route))
}
