import type { Endpoint } from '../core/endpoint'
import common from './common'

/** Every endpoint of the suite; an app adds its line here. */
export const endpoints: Endpoint[] = [...common]
