interface TenantState {
  state?: string
}

/**
 * The route that the state of the tenant requires instead of the given one. Undefined if the given one may be opened.
 */
export const resolveTenancyRoute = (tenant: TenantState | null | undefined, route?: unknown) => {
  const installing = tenant?.state === 'pending' || tenant?.state === 'installing'
  if (installing) return route === 'tenancy-installing' ? undefined : 'tenancy-installing'
  if (tenant?.state === 'installed' && route === 'tenancy-installing') return 'home'
  if (route === 'tenancy-e404') return 'home'
}
