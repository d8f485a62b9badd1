export * from './base'
export * from './sales'
