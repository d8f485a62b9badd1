import { defineApp } from '../../core/app-module'
import { importProjects } from './import'
import { projectResource } from './projects'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...projectResource, importProjects], sample, fieldNames })
