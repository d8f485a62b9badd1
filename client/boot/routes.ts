/*
 * Declares the routes that exist from the start, as nested records whose pages are imported when
 * they are first needed. At boot each top-level record is converted and added to the router before
 * the guards are installed. The guards act on the flags and names given here: a flag on a parent
 * also covers its children, and several redirects go to a route by its name.
 */
import type { AppRoute } from '@/core/router/app-module'
import { behindLogin } from '@/core/router/registered'

const homePage = () => import('@/modules/home/pages/HomePage.vue')

/**
 * The session guard redirects here by name, for example to `tenancy-installing` while the tenant's
 * state is "installing", so these names must match what `resolveTenancyRoute` returns.
 */
const tenancy: AppRoute = {
  path: '/tenancy',
  layout: 'external',
  children: [
    {
      path: 'mobile',
      name: 'tenancy-mobile',
      page: () => import('@/modules/tenancy/pages/TenantChooser.vue'),
      layout: 'auth',
    },
    {
      path: 'mobile-update',
      name: 'tenancy-mobile-update',
      page: () => import('@/modules/tenancy/pages/MobileUpdate.vue'),
      layout: 'auth',
    },
    {
      path: 'offline',
      name: 'tenancy-offline',
      page: () => import('@/modules/tenancy/pages/Offline.vue'),
      layout: 'auth',
    },
    { path: 'e404', name: 'tenancy-e404', page: () => import('@/modules/tenancy/pages/TenantNotFound.vue') },
    { path: 'installing', name: 'tenancy-installing', page: () => import('@/modules/tenancy/pages/Installing.vue') },
    {
      path: 'tenancy-maintenance',
      name: 'tenancy-maintenance',
      // The full address is /tenancy/tenancy-maintenance, because the child's path is appended to
      // the parent's.
      page: () => import('@/modules/tenancy/pages/Maintenance.vue'),
    },
  ],
}

/**
 * The inner record with the empty path adds no segment to the address. It only puts
 * `requiresGuest` on the login and password pages, so a member who opens /auth/login lands on
 * `home`. Logout stays outside that group, as a logged-in user must be able to reach it.
 */
const login: AppRoute = {
  path: '/auth',
  layout: 'auth',
  children: [
    {
      path: '',
      requiresGuest: true,
      children: [
        { path: '', redirect: '/auth/login' },
        { path: 'login', name: 'auth-login', page: () => import('@/modules/auth/pages/Login.vue') },
        {
          path: 'forgot-password',
          name: 'auth-forgot_password',
          page: () => import('@/modules/auth/pages/PasswordRestore.vue'),
        },
        {
          path: 'password-reset/:token',
          name: 'auth-password_reset',
          page: () => import('@/modules/auth/pages/PasswordReset.vue'),
        },
      ],
    },
    {
      path: 'logout',
      name: 'auth-logout',
      page: () => import('@/modules/auth/pages/Logout.vue'),
      requiresAuth: true,
    },
    {
      path: 'session-transfer',
      name: 'auth-session-transfer',
      page: () => import('@/modules/auth/pages/SessionTransfer.vue'),
    },
  ],
}

/**
 * The leading slash keeps the address at /my although the record is nested in `main`, from which
 * it still takes the login requirement.
 */
const account: AppRoute = {
  path: '/my',
  page: () => import('@/modules/account/AccountLayout.vue'),
  children: [
    { path: '', name: 'account_module', redirect: 'account_profile' },
    { path: 'profile', name: 'account_profile', page: () => import('@/modules/account/pages/ProfilePage.vue') },
    { path: 'password', name: 'account_password', page: () => import('@/modules/account/pages/PasswordPage.vue') },
    { path: 'settings', name: 'account_settings', page: () => import('@/modules/account/pages/SettingsPage.vue') },
  ],
}

/** Everything behind the login. The apps' routes are added when they are first needed. */
const main: AppRoute = {
  path: '/',
  name: behindLogin,
  layout: 'main',
  requiresAuth: true,
  children: [
    { path: '', name: 'index', page: homePage },
    { path: 'home', name: 'home', page: homePage },
    { path: '/coming-soon', name: 'coming_soon', page: () => import('@/modules/home/pages/ComingSoonPage.vue') },
    {
      path: '/account/mobile-view/notifications/:notificationId',
      name: 'account_notification_mobile_view',
      page: () => import('@/components/notifications/NotificationView.vue'),
      layout: 'mobile',
    },
    account,
  ],
}

export const routes: AppRoute[] = [
  { path: '/test', name: 'test', page: () => import('@/modules/tenancy/pages/Diagnostics.vue') },
  tenancy,
  login,
  {
    path: '/other/pages/:page_slug',
    name: 'other-pages',
    // Needs no login, so a visitor can open /other/pages/terms, with "terms" as `page_slug`.
    page: () => import('@/modules/account/pages/StaticPage.vue'),
    layout: 'static-page',
  },
  main,
  {
    path: '/:pathMatch(.*)*',
    name: 'e404',
    // Its place before /unauthorized does no harm, because the router ranks paths by how specific
    // they are. `appAddressGuard` compares with this name to decide when to load the apps and try
    // the address again.
    page: () => import('@/components/page/NotFoundPage.vue'),
    layout: 'auth',
  },
  {
    path: '/unauthorized',
    name: 'unauthorized',
    page: () => import('@/components/page/UnauthorizedPage.vue'),
    layout: 'auth',
  },
]
