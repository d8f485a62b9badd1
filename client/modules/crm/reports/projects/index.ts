/*
 * Registers the project reports, each with a function that imports its component when called. An
 * entry with options, such as a title, is a pair of that function and the options.
 */
import { reportGroup } from '../group'

export const projectReports = reportGroup('project', 'crm.projects', 'project-diagram', {
  'projects/overview': [() => import('./CrmProjectsOverviewReport.vue'), { title: 'crm.projects_overview' }],
  'projects/area-statistics': () => import('./CrmProjectAreaStatisticsReport.vue'),
  'projects/year-statistics': () => import('./CrmProjectYearStatisticsReport.vue'),
  'projects/expectation-ranking': () => import('./CrmProjectExpectationRankingReport.vue'),
  'projects/expectation-statistics': () => import('./CrmProjectExpectationStatisticsReport.vue'),
})
