/*
 * Re-exports two report files and lists every value they export, helpers included, as endpoints.
 */
import * as confirmation from './confirmation'
import * as details from './details'

export * from './confirmation'
export * from './details'

export default [confirmation, details].flatMap(file => Object.values(file))
