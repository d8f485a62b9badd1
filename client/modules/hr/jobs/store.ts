/*
 * Keeps skills, jobs and job applications as collections, and adds one call to read an application
 * and one to send it.
 */
import type { HrJobApplication } from '@server/modules/recruitment/applications'
import type { HrJob, PublishedJob } from '@server/modules/recruitment/jobs'
import type { HrSkill } from '@server/modules/ratings/resources'
import type { AnyRecord, Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export type { HrJob, HrJobApplication, HrSkill, PublishedJob }

export const recruitmentPart = storePart(
  {
    skills: collection<HrSkill>(),
    jobs: collection<HrJob>(),
    job_applications: collection<HrJobApplication>(),
  },
  ({ jobs, job_applications: applications }) => ({
    /** Reading an application marks it as seen, so it is always requested from the server. */
    getJobApplication: (id?: Id | null) => applications.get(id, {}, { forceFetch: true }),
    // A job id that is not numeric would give the path `/NaN/apply`. The promise resolves to the
    // answer's `data`, not to the whole answer.
    applyToJob: async (id: Id, application: AnyRecord): Promise<{ id: number }> =>
      (await jobs.send(`/${Number(id)}/apply`, application)).data,
  }),
)
