/*
 * Registers the education app with its routes, its staff menu and its customer menu, and gives the
 * journal a form for student payments. The routes form two branches, `members` for staff and
 * `customers` for the portal. Menu entries that open a page find it by name, so their `key` must
 * equal the `name` of a route, while entries with children only group others. Pages and forms are
 * given as import functions, so their code loads when it is asked for. The reports are built
 * first, because both the routes and the menu take a part of them.
 */
import { modelClass } from '@contract/models'
import { defineApp } from '@/core/router/app-module'
import { reportPages } from '@/core/router/report-pages'
import { defineJournalSource } from '@/modules/accounting/journal-sources'

// Runs as a side effect of importing this module. Until then the journal has no title or form from
// here for entries that come from student payments.
defineJournalSource(modelClass.lmsStudentPayment, {
  title: 'lms.modify_student_payment',
  form: () => import('./components/LmsStudentPaymentForm.vue'),
})

/**
 * A report is either a page alone or a pair of page and options. Only `students` needs the pair,
 * because its menu label differs from its title. The result is used twice below: `reports.routes`
 * goes into the `members` branch and `reports.menu` to the end of the staff menu. Dropping one of
 * them would leave pages without a menu entry, or entries without a page.
 */
const reports = reportPages(
  'lms',
  { can: 'crm_view_reports' },
  {
    students: [
      () => import('./reports/LmsStudentsReport.vue'),
      { entries: [{ label: 'lms.students_report' }], title: 'lms.reports_students' },
    ],
    'students-attendance': () => import('./reports/LmsStudentsAttendanceReport.vue'),
    'lecturer-statistics': () => import('./reports/LmsLecturerStatisticsReportReport.vue'),
    'lecturer-payments': () => import('./reports/LmsLecturerPaymentsReportReport.vue'),
  },
)

export const education = defineApp({
  key: 'lms_app',
  name: 'lms.app_name',
  icon: 'school',
  group: 'other',
  display_apps: ['lms'],
  routes: [
    {
      path: '/lms',
      name: 'lms_app',
      children: [
        {
          path: 'members',
          name: 'lms_members',
          children: [
            {
              path: '',
              name: 'lms_dashboard',
              title: 'shared.overview',
              // The empty path makes this the page of `/lms/members` itself.
              page: () => import('./pages/LmsDashboardPage.vue'),
            },
            {
              path: 'students',
              name: 'lms_students',
              title: 'lms.students_list',
              // The paths that begin with `students/` are siblings of this route and not its
              // children. Each of them therefore opens in place of this list and not inside it.
              page: () => import('./pages/LmsStudentsPage.vue'),
            },
            {
              path: 'students/customers',
              name: 'lms_students_customers',
              title: 'shared.customers',
              page: () => import('./pages/LmsCustomersPage.vue'),
            },
            {
              path: 'students/payments',
              name: 'lms_students_payments',
              title: 'lms.students_payments',
              page: () => import('./pages/LmsStudentPaymentsPage.vue'),
            },
            {
              path: 'students/inquiries',
              name: 'lms_students_inquiries',
              title: 'shared.complaints',
              // The portal uses the same component for `lms_customers_inquiries`, so a change to
              // the page has to work for staff and for customers.
              page: () => import('./pages/LmsInquiriesPage.vue'),
            },
            {
              path: 'groups',
              name: 'lms_groups',
              title: 'lms.study_groups',
              // The menu asks for `lms_view_groups` here and also for the list of students, so
              // that one permission shows or hides both entries.
              page: () => import('./pages/LmsGroupsPage.vue'),
            },
            {
              path: 'surveys',
              name: 'lms_surveys',
              title: 'lms.surveys',
              page: () => import('./pages/LmsSurveysPage.vue'),
            },
            {
              path: 'surveys/questions',
              name: 'lms_surveys_questions',
              title: 'lms.questions_rating',
              // The menu names the permission for surveys once, on the parent entry
              // `lms_surveys_parent`, and not on the entries for this page and the list of
              // surveys.
              page: () => import('./pages/LmsSurveyQuestionsPage.vue'),
            },
            {
              path: 'sessions',
              name: 'lms_sessions',
              title: 'lms.study_sessions',
              page: () => import('./pages/LmsSessionsPage.vue'),
            },
            {
              path: 'sessions/calendar',
              name: 'lms_sessions_calendar',
              title: 'lms.study_sessions',
              // Has the same title as the list of sessions. Only the menu tells them apart, with
              // the label `lms.study_sessions_calendar`.
              page: () => import('./pages/LmsSessionsCalendarPage.vue'),
            },
            {
              path: 'sessions/lecturers',
              name: 'lms_session_lecturers',
              title: 'lms.lecturers',
              // The names of lecturers, materials and rooms begin with `lms_session_`, while the
              // calendar's begins with `lms_sessions_`. The menu keys have to copy this
              // difference.
              page: () => import('./pages/LmsLecturersPage.vue'),
            },
            {
              path: 'sessions/articles',
              name: 'lms_session_articles',
              title: 'lms.materials',
              // Titles and menu labels speak of materials, while paths, names and permissions
              // speak of articles. Both mean the same records.
              page: () => import('./pages/LmsSessionArticlesPage.vue'),
            },
            {
              path: 'sessions/rooms',
              name: 'lms_session_rooms',
              title: 'lms.session_rooms',
              page: () => import('./pages/LmsSessionRoomsPage.vue'),
            },
            ...reports.routes,
          ],
        },
        {
          path: 'customers',
          name: 'lms_customers',
          children: [
            {
              path: '',
              name: 'lms_customers_dashboard',
              title: 'shared.overview',
              // The portal's start page, at `/lms/customers`. The entries of `customerMenu` lead
              // into this branch, and they name no permissions.
              page: () => import('./portal/LmsPortalDashboardPage.vue'),
            },
            {
              path: 'inquiries',
              name: 'lms_customers_inquiries',
              title: 'lms.my_complaints',
              page: () => import('./pages/LmsInquiriesPage.vue'),
            },
            {
              path: 'surveys',
              name: 'lms_customers_surveys',
              title: 'lms.my_surveys',
              page: () => import('./portal/LmsPortalSurveysPage.vue'),
            },
            {
              path: 'attendance',
              name: 'lms_customers_attendance',
              page: () => import('./portal/LmsPortalAttendancePage.vue'),
            },
            {
              path: 'groups',
              name: 'lms_customers_groups',
              title: 'lms.my_groups',
              page: () => import('./portal/LmsPortalGroupsPage.vue'),
            },
            {
              path: 'groups/:group_id',
              name: 'lms_customers_groups_view',
              // The id is part of the address, so `/lms/customers/groups/5` opens group 5 and can
              // be reloaded or bookmarked.
              page: () => import('./portal/LmsPortalGroupPage.vue'),
            },
            {
              path: 'sessions/:session_id',
              name: 'lms_customers_session_view',
              // This address does not lie below `groups`. The link to the menu entry for groups is
              // made by name in its `leadsTo`, so a new name here must be changed there too.
              page: () => import('./portal/SessionView.vue'),
            },
            {
              path: 'sessions/article/:article_id',
              name: 'lms_customers_sessions_article_view',
              // Does not collide with the route for a session: a parameter covers one segment, and
              // `sessions/article/3` has one more than `sessions/:session_id` allows.
              page: () => import('./portal/SessionArticle.vue'),
            },
          ],
        },
      ],
    },
  ],
  menu: [
    { key: 'lms_dashboard', label: 'shared.dashboard', icon: 'tachometer-alt', permissions: ['lms_view_reports'] },
    { key: 'lms_groups', label: 'lms.study_groups', icon: 'object-group', permissions: ['lms_view_groups'] },
    {
      key: 'lms_sessions_group',
      label: 'lms.sessions',
      icon: 'chalkboard-teacher',
      children: [
        { key: 'lms_sessions', label: 'lms.study_sessions', permissions: ['lms_view_sessions'] },
        { key: 'lms_sessions_calendar', label: 'lms.study_sessions_calendar', permissions: ['lms_view_sessions'] },
        { key: 'lms_session_lecturers', label: 'lms.lecturers', permissions: ['lms_view_lecturers'] },
        { key: 'lms_session_articles', label: 'lms.materials', permissions: ['lms_view_session_articles'] },
        { key: 'lms_session_rooms', label: 'lms.session_rooms' },
      ],
    },
    {
      key: 'lms_students_group',
      label: 'lms.students',
      icon: 'user-graduate',
      children: [
        { key: 'lms_students_customers', label: 'shared.customers' },
        { key: 'lms_students', label: 'lms.students_list', permissions: ['lms_view_groups'] },
        {
          key: 'lms_students_inquiries',
          label: 'shared.complaints',
          icon: 'question',
          permissions: ['lms_view_inquiries'],
        },
        {
          key: 'lms_students_payments',
          label: 'lms.students_payments',
          icon: 'money-bill-wave',
          permissions: ['lms_view_student_payments'],
        },
      ],
    },
    {
      key: 'lms_surveys_parent',
      label: 'lms.surveys',
      icon: 'poll-h',
      permissions: ['lms_view_student_surveys'],
      children: [
        { key: 'lms_surveys', label: 'lms.surveys_list', icon: 'stream' },
        { key: 'lms_surveys_questions', label: 'lms.questions_rating', icon: 'star-half-alt' },
      ],
    },
    reports.menu,
  ],
  customerMenu: [
    { key: 'lms_customers_dashboard', label: 'shared.dashboard', icon: 'tachometer-alt' },
    {
      key: 'lms_customers_groups',
      label: 'lms.my_groups',
      icon: 'object-group',
      leadsTo: ['lms_customers_session_view', 'lms_customers_sessions_article_view'],
    },
    { key: 'lms_customers_attendance', label: 'lms.session_attendance', icon: 'sign-in-alt' },
    { key: 'lms_customers_inquiries', label: 'lms.my_complaints', icon: 'question' },
    { key: 'lms_customers_surveys', label: 'lms.my_surveys', icon: 'poll-h' },
  ],
})
