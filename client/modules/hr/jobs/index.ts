import type { AppRoute } from '@/core/router/app-module'

export const jobPages: AppRoute[] = [
  {
    path: 'job-titles',
    name: 'hr_jobs_titles',
    title: 'hr.jobs_titles',
    permissions: ['hr_modify_job_titles'],
    page: () => import('./JobTitlesPage.vue'),
  },
]
