/*
 * Routes for jobs, job applications, job titles and skills, with page components imported on
 * demand. The job list and the application form share the path `jobs` through a parent without a
 * page. The form sets `requiresAuth` to false, names no permission and has its own layout.
 */
import type { AppRoute } from '@/core/router/app-module'

export const jobPages: AppRoute[] = [
  {
    path: 'jobs',
    children: [
      {
        path: '',
        name: 'hr_jobs',
        title: 'hr.jobs',
        permissions: ['hr_view_jobs'],
        page: () => import('./JobsPage.vue'),
      },
      {
        path: 'apply/:jobId',
        name: 'hr_job_apply',
        title: 'hr.job_apply_title',
        layout: 'hr-job-apply',
        requiresAuth: false,
        page: () => import('./apply/ApplyPage.vue'),
      },
    ],
  },
  {
    path: 'job-applications',
    name: 'hr_jobs_applications',
    title: 'hr.jobs_applications',
    permissions: ['hr_view_job_applications'],
    page: () => import('./JobApplicationsPage.vue'),
  },
  {
    path: 'job-titles',
    name: 'hr_jobs_titles',
    title: 'hr.jobs_titles',
    permissions: ['hr_modify_job_titles'],
    page: () => import('./JobTitlesPage.vue'),
  },
  { path: 'skills', name: 'hr_skills', title: 'hr.skills', page: () => import('./SkillsPage.vue') },
]
