import type { AppModule } from '@/core/router/app-module'
import { common } from './common'

/** Every app of the suite, in the order of the menus. */
export const apps: AppModule[] = [common]
