import { createRouter, createWebHistory } from 'vue-router'

/** Gets its routes and guards at the start, from `client/boot`. */
export const router = createRouter({
  history: createWebHistory('/'),
  routes: [],
  scrollBehavior: (to, from, left) => left ?? (to.path !== from.path && { top: 0 }),
})
