import { createRouter, createWebHistory } from 'vue-router'

/** Its routes and guards are added at the start by `client/boot`. */
export const router = createRouter({
  history: createWebHistory('/'),
  routes: [],
  scrollBehavior: (to, from, left) => left ?? (to.path !== from.path && { top: 0 }),
})
