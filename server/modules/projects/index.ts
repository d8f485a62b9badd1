import { defineApp } from '../../core/app-module'
import { projectResource } from './projects'
import { sample } from './seed'

export default defineApp({ endpoints: [...projectResource], sample })
