/*
 * Keeps the lists for ratings under one base path and adds calls to list, read and submit ratings.
 * A collection names its path where its address differs from its key, such as `/employees/kras`
 * for `employee_kras`. Ratings are addressed by type first and id second, so all three calls need
 * the type.
 */
import type { RatingType } from '@contract/ratings'
import type { HrEmployeeGoal, HrEmployeeKra, HrEmployeeSkill } from '@server/modules/ratings/assignments'
import type { HrRatingOrder } from '@server/modules/ratings/orders'
import type { HrRating, HrRatingSheet } from '@server/modules/ratings/ratings'
import type { HrKra, HrRatingQuestion } from '@server/modules/ratings/resources'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { HrEmployeeKra, HrEmployeeSkill, HrKra, HrRating, HrRatingOrder, HrRatingQuestion, HrRatingSheet }

export const useHrRatingsStore = appStore(
  'hr-ratings',
  'modules/human-resources/ratings',
  {
    rating_orders: collection<HrRatingOrder>({ path: '/orders' }),
    kras: collection<HrKra>(),
    questions: collection<HrRatingQuestion>(),
    employee_kras: collection<HrEmployeeKra>({ path: '/employees/kras' }),
    employee_skills: collection<HrEmployeeSkill>({ path: '/employees/skills' }),
    employee_goals: collection<HrEmployeeGoal>({ path: '/employees/goals' }),
    ratings: collection<HrRating>(),
  },
  ({ ratings }) => ({
    fetchRatings: (type: RatingType, params?: AnyRecord) => ratings.at(`/${type}`).fetch(params),
    /** Always asks the server, since the list holds no answers. */
    getRating: (id: Id, type: RatingType) => ratings.read<HrRatingSheet>(`/${type}/${Number(id)}`),
    // Sends the answers to the address that `getRating` reads, so id and type must belong
    // together. For id 5 it ends in `/5`, and a non-numeric id would give `/NaN`.
    submitRating: (id: Id, type: RatingType, answers: AnyRecord) => ratings.at(`/${type}/${Number(id)}`).store(answers),
  }),
)
