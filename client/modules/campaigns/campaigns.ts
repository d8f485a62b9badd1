/*
 * Turns a campaign into what lists and buttons need: a status badge, texts about its progress, and
 * the answers to what the current member may do with it.
 */
import type { PermissionKey } from '@contract/apps'
import type { Badge } from '@/components/list/columns'
import { formatCount } from '@/core/format'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import type { EmsCampaign } from './store'

const tones = { pending: 'secondary', ready: 'warning', sent: 'success', failed: 'danger' } as const

export const statusBadge = ({ status }: EmsCampaign): Badge => [`ems.campaign_${status}_state_title`, tones[status]]

/**
 * A total of 0 gives "--" instead of "0 of 0".
 */
export const sentText = ({ progress: { sent, total } }: EmsCampaign) =>
  total ? t('ems.sent_of_total', { sent: formatCount(sent), total: formatCount(total) }) : '--'

export const failedText = ({ progress: { total, sent, waiting, error } }: EmsCampaign) => {
  // With 100 mails, 90 sent and 4 waiting, 6 have failed. A count of 0 is filtered out below, so
  // only the error remains, or an empty text.
  const count = total - sent - waiting
  // Mails that wait for a further try have an error, too.
  return [count && t('ems.failed_mails', { count }), error].filter(Boolean).join(' · ')
}

/**
 * The permission for all campaigns is enough by itself. The `own` permissions count only if the
 * campaign belongs to the current member.
 */
const may = (campaign: EmsCampaign, all: PermissionKey, ...own: PermissionKey[]) => {
  const { $can, member } = useAuthStore()
  return $can(all) || (campaign.member_id === member?.id && $can(...own))
}

/**
 * Once a campaign has started, nobody may change it, whatever their permissions.
 */
export const mayChange = (campaign: EmsCampaign) =>
  !campaign.started_at && may(campaign, 'ems_update_campaigns_all', 'ems_update_campaigns')

export const maySend = (campaign: EmsCampaign) =>
  !campaign.started_at && may(campaign, 'ems_update_campaigns_all', 'ems_update_campaigns', 'ems_create_campaigns')

/**
 * Unlike changing and sending, this does not depend on whether the campaign has started.
 */
export const mayDelete = (campaign: EmsCampaign) =>
  may(campaign, 'ems_delete_campaigns_all', 'ems_delete_campaigns', 'crm_delete_campaigns')
