/*
 * Routes for rating orders, self ratings, employee ratings and the resources behind them. Self and
 * employee ratings each have a list and, one segment deeper, a page for the single rating given by
 * `:ratingId`. Rating orders, `kras` and `questions` name a permission, while the other routes
 * name none.
 */
import type { AppRoute } from '@/core/router/app-module'

/**
 * The parent adds only a path segment, so rating 5 of the self ratings is at `/hr/ratings/self/5`.
 * Menu entries find their pages by `name`, so a name changed here must be changed in `menu.ts`
 * too.
 */
export const ratingPages: AppRoute[] = [
  {
    path: 'ratings',
    children: [
      {
        path: 'orders',
        name: 'hr_rating_orders',
        title: 'hr.ratings_orders',
        permissions: ['hr_modify_rating_orders'],
        page: () => import('./RatingOrdersPage.vue'),
      },
      { path: 'self', name: 'hr_self_ratings', title: 'hr.self_ratings', page: () => import('./SelfRatingsPage.vue') },
      {
        path: 'self/:ratingId',
        name: 'hr_self_rating_review',
        title: 'hr.self_rating',
        page: () => import('./SelfRatingReview.vue'),
      },
      {
        path: 'employees',
        name: 'hr_employee_ratings',
        title: 'hr.employee_ratings',
        page: () => import('./EmployeeRatingsPage.vue'),
      },
      {
        path: 'employees/:ratingId',
        name: 'hr_employee_rating_review',
        title: 'hr.review_rating',
        page: () => import('./EmployeeRatingReview.vue'),
      },
      {
        path: 'employee-kras',
        name: 'hr_ratings_employees_kras',
        title: 'hr.employees_kras',
        page: () => import('./EmployeeKrasPage.vue'),
      },
      {
        path: 'employee-skills',
        name: 'hr_ratings_employees_skills',
        title: 'hr.employees_skills',
        page: () => import('./EmployeeSkillsPage.vue'),
      },
      {
        path: 'kras',
        name: 'hr_rating_resources_kras',
        title: 'hr.kras',
        permissions: ['admin'],
        page: () => import('./KrasPage.vue'),
      },
      {
        path: 'questions',
        name: 'hr_rating_resources_questions',
        title: 'hr.rating_questions',
        permissions: ['admin'],
        page: () => import('./QuestionsPage.vue'),
      },
    ],
  },
]
