/*
 * Assembles the projects app: the resource is spread because it is a list of endpoints, while the
 * import is a single one.
 */
import { defineApp } from '../../core/app-module'
import { importProjects } from './import'
import { projectResource } from './projects'
import { sample } from './seed'
import { fieldNames } from './texts'

// What other apps use.
export { projects } from './facts'
export { faultOfProject, projectApps, projectsPath } from './projects'
export { shortProject } from './record'

export default defineApp({ endpoints: [...projectResource, importProjects], sample, fieldNames })
