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
  /** A page takes what its groups set, unless it sets the same key itself. */
  interface RouteMeta {
    layout?: LayoutName
    /** False hides the footer of the main layout. */
    layoutFooter?: boolean
    /** `sidebar` false hides the sidebar of the main layout. */
    layoutOptions?: { sidebar?: boolean }
    requiresAuth?: boolean
    /** Logged-in users are sent home. */
    requiresGuest?: boolean
    /** The app's sidebar tab, and the subtitle of the document's title. */
    module?: string
    module_extension?: string
    /** One of these apps is needed. */
    display_apps?: AppKey[]
    /** One of these keys is needed. */
    permissions?: PermissionKey[]
    /** Message key of the page's title. */
    title?: string
    /** Which contracts a contract list shows. */
    contract_type?: string
    /** Which documents an invoice list or editor is for. */
    type?: string
    /** The active tab of the frame around the calls pages. */
    tabId?: number
  }
}

/** A page, a redirect, or a group that lends its path and settings to its children. */
export interface AppRoute extends RouteMeta {
  /** Added to the group's path, unless it begins with "/". */
  path: string
  name?: string
  page?: () => Promise<{ default: Component }>
  /** The name of another route, or an address that begins with "/". */
  redirect?: string
  children?: AppRoute[]
}

export interface MenuEntry {
  /** The name of the route to open; for a group a name of its own. */
  key: string
  /** Message key. */
  label: string
  /** Name in the line icon set, as "chart-bar". */
  icon?: string
  params?: Record<string, string>
  display_apps?: AppKey[]
  permissions?: PermissionKey[]
  children?: MenuEntry[]
  /** Further pages on which it is marked, for those whose address does not lie under its own. */
  leadsTo?: string[]
}

/** A part of a large app: its pages under the app's address, and its entries of the app's menu. */
export interface AppSection {
  routes: AppRoute[]
  menu: MenuEntry[]
}

/** A tab of the settings page. That of an app shows where the company has the app. */
export interface SettingsTab {
  /** Stands in the address. */
  name: string
  /** Message key. */
  label: string
  page: () => Promise<{ default: Component }>
  /** One of these apps is needed; by default one of the app's own. */
  display_apps?: AppKey[]
  shown?: () => boolean
}

/** An app as its `client/modules/<app>/index.ts` declares it. */
export interface AppModule {
  /** The `module` of the app's routes, as "crm_app": the name of its sidebar tab. */
  key: string
  /** Message key. */
  name: string
  icon: string
  /** The home launcher's group; an app without one has no card. */
  group?: 'crm' | 'erp' | 'other'
  /** The tenant's apps that bring this one to its users. */
  display_apps?: AppKey[]
  routes: AppRoute[]
  /** For members, the tenant's staff. */
  menu?: MenuEntry[]
  /** For customers, in their portal. */
  customerMenu?: MenuEntry[]
  settingsTabs?: SettingsTab[]
}

/** What the apps add to the settings page. */
export const appSettingsTabs: SettingsTab[] = []

/** Types the declaration; the app's root routes take the main layout, a login, and the app's key and apps. */
export const defineApp = (app: AppModule): AppModule => {
  const frame: Partial<AppRoute> = {
    layout: 'main',
    requiresAuth: true,
    module: app.key,
    display_apps: app.display_apps,
  }
  for (const tab of app.settingsTabs ?? []) appSettingsTabs.push({ display_apps: app.display_apps, ...tab })
  return { ...app, routes: app.routes.map(route => ({ ...frame, ...route })) }
}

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
