/*
 * Defines two stores for education, one for staff and one for the customers' portal, each with its
 * own base address. Both list their collections and add actions for addresses that do not fit a
 * plain collection. Comments on inquiries and the closing of inquiries are written once and put
 * into both, which lets `useInquiriesStore` return either store under one type. The record types
 * come from the server's modules and are passed on from here.
 */
import type { GroupStudent, ListedStudent } from '@server/modules/education/groups'
import type { Inquiry, InquiryComment } from '@server/modules/education/inquiries'
import type {
  Lecturer,
  Material,
  PortalGroup,
  PortalMaterial,
  PortalSession,
  SessionRoom,
  ShortGroup,
  StudyGroup,
  StudySession,
} from '@server/modules/education/record'
import type { Clash } from '@server/modules/education/clashes'
import type { PortalAttendance } from '@server/modules/education/attendance'
import type { StudentPayment } from '@server/modules/education/student-payments'
import type { PortalSurvey, Survey, SurveyAnswer, SurveyQuestion } from '@server/modules/education/surveys'
import { payloadOf, type AnyRecord, type Id } from '@/core/crud'
import { appStore, collection, type CollectionTools } from '@/core/store'

/**
 * Only types are passed on, so nothing of the server's code gets into the client through this.
 */
export type {
  GroupStudent,
  Inquiry,
  InquiryComment,
  Lecturer,
  ListedStudent,
  Material,
  PortalAttendance,
  PortalGroup,
  PortalMaterial,
  PortalSession,
  PortalSurvey,
  SessionRoom,
  ShortGroup,
  StudentPayment,
  StudyGroup,
  StudySession,
  Survey,
  SurveyAnswer,
  SurveyQuestion,
}

/** A clash as the API returns it. */
export type SessionClash = Record<keyof Clash, string>

/** A session in the calendar. */
export type CalendarSession = NonNullable<
  typeof import('@server/modules/education/sessions').sessionsCalendar.holds
>['row']

/**
 * A function and not a constant, so that each store gets a collection of its own.
 */
const comments = () => collection<InquiryComment>({ path: '/inquiries/{inquiry_id}/comments' })

/** The actions with inquiries that staff and students share. */
const closing = ({ inquiries }: { inquiries: CollectionTools<Inquiry> }) => ({
  // For inquiry 5 this updates `/5/close` without sending any data.
  closeInquiry: (id: Id) => inquiries.at(`/${id}/close`).update(),
})

/**
 * `students` holds the students of one group, while `students_list` reads `/students` without a
 * group. `named` keeps the two apart as GroupStudent and Student.
 */
export const useLmsMembersStore = appStore(
  'lms-members',
  'modules/lms/members',
  {
    groups: collection<StudyGroup>(),
    students: collection<GroupStudent>({
      path: '/groups/{group_id}/students',
      alertMessage: 'lms.student_leaves_group',
      alertAction: 'shared.remove',
    }).named('GroupStudent', 'GroupStudents'),
    students_list: collection<ListedStudent>({ path: '/students' }).named('Student', 'Students'),
    sessions: collection<StudySession>(),
    session_articles: collection<Material>(),
    session_rooms: collection<SessionRoom>(),
    lecturers: collection<Lecturer>(),
    student_payments: collection<StudentPayment>(),
    surveys: collection<Survey>(),
    surveys_questions: collection<SurveyQuestion>(),
    surveys_answers: collection<SurveyAnswer>({ path: '/surveys-questions/{question_id}/answers' }).named(
      'SurveysQuestionAnswer',
      'SurveysQuestionAnswers',
    ),
    inquiries: collection<Inquiry>(),
    inquiry_comments: comments(),
  },
  (tools, app) => ({
    ...closing(tools),
    // The two actions that send take the content out of the answer with `payloadOf`, while the
    // calendar returns what `read` gives.
    storeSessionsGroup: async (schedule: AnyRecord) => payloadOf(await app.send('/sessions-groups', schedule)),
    findSessionClashes: async (planned: AnyRecord): Promise<SessionClash[]> =>
      payloadOf(await app.send('/sessions-clashes', planned)),
    getMonthlySessions: (params: AnyRecord): Promise<CalendarSession[]> => app.read('/sessions-calendar', params),
  }),
)

/**
 * Some collections have the same name as in the staff store but hold other records, such as
 * PortalGroup in place of StudyGroup. Inquiries and their comments have the same type in both.
 */
export const useLmsCustomersStore = appStore(
  'lms-customers',
  'modules/lms/customers',
  {
    groups: collection<PortalGroup>(),
    group_sessions: collection<PortalSession>({ path: '/groups/{group_id}/sessions' }),
    session_articles: collection<PortalMaterial>({ path: '/sessions/{session_id}/articles' }),
    student_attendances: collection<PortalAttendance>({ path: '/attendance' }),
    inquiries: collection<Inquiry>(),
    inquiry_comments: comments(),
    surveys: collection<PortalSurvey>(),
  },
  (tools, app) => {
    const { group_sessions, session_articles, student_attendances } = tools
    return {
      ...closing(tools),
      // The addresses of single sessions and materials do not contain their group or session.
      getGroupSession: (id: Id, forceFetch = false) =>
        group_sessions.from(`${app.address}/sessions`).get(id, {}, { forceFetch }),
      getSessionArticle: (id: Id, params?: AnyRecord, forceFetch = false) =>
        session_articles.from(`${app.address}/sessions/articles`).get(id, params, { forceFetch }),
      // Checking in and checking out share the address `/attendance` and differ only in `store`
      // and `update`.
      checkInStudent: (place: AnyRecord) => student_attendances.store(place),
      checkoutStudent: (place: AnyRecord) => student_attendances.update(place),
    }
  },
)

/** Whether the page is for members or for customers. Members can open the portal's pages, but find them empty. */
export type LoginRole = 'members' | 'customers'

type Both = ReturnType<typeof useLmsMembersStore>
/**
 * Only the store for the given role is requested. The cast is needed because the stores differ,
 * and `Pick` then leaves just the names that both have. An action added to one store alone cannot
 * be reached through this type. The types are those of the staff store, which fits inquiries
 * because both stores use the same records for them.
 */
export const useInquiriesStore = (role: LoginRole) =>
  (role === 'members' ? useLmsMembersStore() : (useLmsCustomersStore() as never)) as Pick<
    Both,
    Extract<keyof Both, keyof ReturnType<typeof useLmsCustomersStore>>
  >
