import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'
import type { useBranchStore } from '@/core/stores/branch'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import type { Payout, SmartFilterDefinition } from './definition'

/** A typed text. */
export const textFilter = (name: string, label: string): SmartFilterDefinition => ({
  name,
  type: 'input',
  options: { label },
})

export const nameFilter = () => textFilter('search', 'shared.name')

/** The branch whose records are shown. Given the branch store's `onBranchChange`, a switch of the branch clears it. */
export const useBranchFilters = (
  payout: Payout,
  onBranchChange?: ReturnType<typeof useBranchStore>['onBranchChange'],
): SmartFilterDefinition[] => {
  onBranchChange?.(() => delete payout.branch_id)

  const search = async (text: string): Promise<AnyRecord[] | undefined> => {
    const answer = await useSharedResourcesStore().fetchBranches({ search: text }, { dontStore: true })
    return answer && [{ id: 'all', name: t('shared.all_branches') }, ...answer.data]
  }
  return [
    {
      name: 'branch_id',
      type: 'select',
      options: {
        label: 'shared.branch',
        cacheKey: 'common-branches',
        select: { search, remote: true, filterable: true },
      },
    },
  ]
}
