import type { AppKey, PermissionKey } from '@contract/apps'
import type { Component } from 'vue'
import type { RouteMeta, RouteRecordRaw } from 'vue-router'

export type LayoutName =
  | 'appointment-schedule'
  | 'auth'
  | 'external'
  | 'hr-job-apply'
  | 'main'
  | 'mobile'
  | 'modules'
  | 'sfs-submission'
  | 'static-page'
  | 'web-editor'

declare module 'vue-router' {
  /** A page inherits the settings of its groups, unless it sets them itself. */
  interface RouteMeta {
    layout?: LayoutName
    /** False hides the footer of the main layout. */
    layoutFooter?: boolean
    /** `sidebar: false` hides the sidebar of the main layout. */
    layoutOptions?: { sidebar?: boolean }
    requiresAuth?: boolean
    /** Logged-in users are sent to the home page. */
    requiresGuest?: boolean
    /** The key of the app whose tab is open in the sidebar. It also sets the subtitle of the browser's title. */
    module?: string
    module_extension?: string
    /** The user needs one of these apps. */
    display_apps?: AppKey[]
    /** The user needs one of these rights. */
    permissions?: PermissionKey[]
    /** The message key of the page's title. */
    title?: string
    /** The types of contracts that a list shows. */
    contract_type?: string
    /** The type of documents for a list or form of invoices. */
    type?: string
    /** The active tab in the frame around the pages for calls. */
    tabId?: number
  }
}

/** A page, a redirect, or a group whose children inherit its path and settings. */
export interface AppRoute extends RouteMeta {
  /** It is added to the group's path, unless it begins with "/". */
  path: string
  name?: string
  page?: () => Promise<{ default: Component }>
  /** The name of another route, or an address that begins with "/". */
  redirect?: string
  children?: AppRoute[]
}

export interface MenuEntry {
  /** The name of the route to open. A group has a name of its own. */
  key: string
  /** Message key. */
  label: string
  /** A name in the line icon font, such as "chart-bar". */
  icon?: string
  params?: Record<string, string>
  display_apps?: AppKey[]
  permissions?: PermissionKey[]
  children?: MenuEntry[]
  /** Further pages for which the entry is highlighted, if their address is not below its own. */
  leadsTo?: string[]
}

/** A part of a large app: pages below the app's address, and entries in the app's menu. */
export interface AppSection {
  routes: AppRoute[]
  menu: MenuEntry[]
}

/** A tab on the settings page. The tab of an app is visible if the company has the app. */
export interface SettingsTab {
  /** The name in the address. */
  name: string
  /** Message key. */
  label: string
  page: () => Promise<{ default: Component }>
  /** The user needs one of these apps. The default is one of the app's own. */
  display_apps?: AppKey[]
  shown?: () => boolean
}

/** An app, as its `client/modules/<app>/index.ts` declares it. */
export interface AppModule {
  /** The `module` of the app's routes, such as "crm_app". It is the name of the app's tab in the sidebar. */
  key: string
  /** Message key. */
  name: string
  icon: string
  /** The group on the home page. An app without a group has no card there. */
  group?: 'crm' | 'erp' | 'other'
  /** The tenant's apps with which users get this one. */
  display_apps?: AppKey[]
  routes: AppRoute[]
  /** The menu for members, who are the tenant's staff. */
  menu?: MenuEntry[]
  /** The menu for customers in their portal. */
  customerMenu?: MenuEntry[]
  settingsTabs?: SettingsTab[]
}

/** The tabs that apps add to the settings page. */
export const appSettingsTabs: SettingsTab[] = []

/** Declares an app. Its top routes automatically get the main layout, a required login, and the app's key and apps. */
export const defineApp = (app: AppModule): AppModule => {
  const frame: Partial<AppRoute> = {
    layout: 'main',
    requiresAuth: true,
    module: app.key,
    display_apps: app.display_apps,
  }
  for (const tab of app.settingsTabs ?? []) appSettingsTabs.push({ display_apps: app.display_apps, ...tab })
  return { ...app, routes: app.routes.map(route => ({ ...frame, ...opening(route), ...route })) }
}

const firstPage = (routes: AppRoute[]): string | undefined => {
  for (const { name, page, redirect, children = [] } of routes) {
    const found = page || redirect ? name : firstPage(children)
    if (found) return found
  }
}

/** Several apps have pages at this address, so it leads to the first page of none of them. */
const sharedAddress = '/resources'

/** The address of an app alone leads to its first page, unless it has a page of its own. */
const opening = ({ path, page, children = [] }: AppRoute): Partial<AppRoute> =>
  path === sharedAddress || page || children.some(({ path }) => !path) ? {} : { redirect: firstPage(children) }

const given = (meta: RouteMeta) =>
  Object.fromEntries(Object.entries(meta).filter(([, value]) => value !== undefined)) as RouteMeta

const target = (redirect: string) => (redirect.startsWith('/') ? redirect : { name: redirect })

export const routeRecord = ({ path, name, page, redirect, children, ...meta }: AppRoute): RouteRecordRaw =>
  ({
    path,
    ...(name && { name }),
    ...(page && { component: page }),
    ...(redirect && { redirect: target(redirect) }),
    children: children?.map(routeRecord) ?? [],
    meta: given(meta),
  }) as RouteRecordRaw
