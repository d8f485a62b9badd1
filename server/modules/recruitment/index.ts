import { defineApp } from '../../core/app-module'
import applications from './applications'
import jobs from './jobs'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...jobs, ...applications], fieldNames })
