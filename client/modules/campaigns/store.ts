/*
 * Holds the campaigns and adds two actions: loading one campaign anew, and sending one after the
 * user has confirmed it.
 */
import type { EmsCampaign } from '@server/modules/campaigns/record'
import { formatCount } from '@/core/format'
import { t } from '@/core/i18n'
import { appStore, collection } from '@/core/store'
import { agreed } from '@/core/stores/dialogs'

export type { EmsCampaign }

export const useEmsStore = appStore(
  'ems-store',
  'modules/ems',
  { campaigns: collection<EmsCampaign>({ alertMessage: 'ems.delete_campaign_question' }) },
  ({ campaigns }) => ({
    refreshCampaign: (id: number) => campaigns.get(id, {}, { forceFetch: true, crudUpdate: true }),
    /**
     * Shows how many people would receive the campaign and asks for confirmation. Resolves undefined if the user
     * declines.
     */
    async sendCampaign({ id, name }: EmsCampaign) {
      // Read before the dialog opens, because the question names the number. If this fails,
      // nothing is asked and nothing is sent.
      const count = await campaigns.read<number>(`/${id}/reach`)
      const sends = await agreed({
        type: 'warning',
        title: t('ems.send_campaign'),
        content: t('ems.send_campaign_question', { name, count: formatCount(count) }),
        positiveText: t('shared.send'),
      })
      // The send request is made only after consent. Its promise is returned, so a failure reaches
      // the caller.
      return sends ? campaigns.at(`/${id}/send`).store() : undefined
    },
  }),
)
