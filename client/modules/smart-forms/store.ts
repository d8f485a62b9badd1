/*
 * Two stores for forms and the answers sent to them. The first works through collections below
 * `modules/sfs`; submissions belong to a form, so the form's id has to be given to `under` before
 * they are read or exported. The second keeps no collections: its requests go straight to the
 * client, address a form by its slug and return the unwrapped payload.
 */
import type { SfsAnswers } from '@contract/smart-forms'
import type { StoredSubmission } from '@server/modules/smart-forms/answers'
import type { StoredForm } from '@server/modules/smart-forms/forms'
import { payloadOf, type AnyRecord, type Id } from '@/core/crud'
import { buildFormData, pathSegment, type RequestConfig } from '@/core/http'
import { appStore, collection } from '@/core/store'
import type { SfsForm } from './form'

export type { StoredForm, StoredSubmission }

/** The submission of a record together with its form, or only the form if nobody has filled it in yet. */
export type ReferencedSubmission = Partial<StoredSubmission> & { form?: StoredForm }

export const useSfsStore = appStore(
  'sfs-store',
  'modules/sfs',
  {
    forms: collection<StoredForm>(),
    submissions: collection<StoredSubmission>({ path: '/forms/{form_id}/submissions' }),
  },
  ({ submissions }) => ({
    getSubmissionByReference: (form: Id, record: { reference_type: string; reference_id: string }) =>
      submissions.under(form).read<ReferencedSubmission>('/reference', record),
    exportSubmissions: (form: Id, params?: AnyRecord) => submissions.under(form).exportFile(params, '/export', 'POST'),
  }),
)

interface SentSubmission {
  data: SfsAnswers
  recaptcha: string
  reference_type?: string
  reference_id?: string
}

/** Requests that need no login. */
export const usePublicSfsStore = appStore('sfs-public-store', 'modules/sfs/public', {}, (_, { client, address }) => {
  // Each request here builds its address with this function, so a slug passes through
  // `pathSegment` before it becomes part of a path.
  const at = (slug: string) => `${address}/forms/${pathSegment(slug)}`
  return {
    getForm: async (slug: string): Promise<SfsForm & { ip_submitted: boolean }> =>
      payloadOf((await client.get(at(slug))).data),
    storeFormSubmission: async (slug: string, submission: SentSubmission) =>
      payloadOf((await client.post(at(slug), submission)).data),
    // Resolves to a list of objects with the ids of the files. `onUploadProgress` is handed to the
    // client as it is and may be left out.
    uploadFormFiles: async (
      slug: string,
      files: { file_list: File[]; input_id: string },
      onUploadProgress?: RequestConfig['onUploadProgress'],
    ): Promise<{ id: number }[]> =>
      payloadOf((await client.post(`${at(slug)}/upload`, buildFormData(files), { onUploadProgress })).data),
  }
})
