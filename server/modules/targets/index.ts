import { defineApp } from '../../core/app-module'
import { targetItemProgress, targetProgress } from './reports'
import schemas from './schemas'
import { sample } from './seed'
import targets from './targets'
import { fieldNames } from './texts'

// What other apps use.
export { goals } from './facts'

export default defineApp({
  endpoints: [...targets, ...schemas, targetProgress, targetItemProgress],
  sample,
  fieldNames,
})
