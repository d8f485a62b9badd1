import type { AppSection } from '@/core/router/app-module'

export const calls: AppSection = { routes: [], menu: [] }
