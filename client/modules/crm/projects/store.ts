/*
 * Defines a store part with the projects collection and an action that imports projects from a
 * file.
 */
import type { CrmProject } from '@server/modules/projects/record'
import { collection, storePart } from '@/core/store'

export const projectsPart = storePart({ projects: collection<CrmProject>() }, ({ projects }) => ({
  importProjects: (file: Blob) => projects.importFile(file),
}))
