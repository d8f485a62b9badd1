import { createRouter, createWebHistory } from 'vue-router'
import { routeRecord } from './app-module'
import { installGuards } from './guards'
import { routes } from './routes'

export const router = createRouter({ history: createWebHistory('/'), routes: routes.map(routeRecord) })

installGuards(router)
