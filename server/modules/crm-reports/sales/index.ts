export * from './items'
export * from './origins'
export * from './places'
export * from './years'
