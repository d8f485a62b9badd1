import { t } from '@/core/i18n'
import { linkTo, menuPages } from '@/core/menus'
import { router } from '@/core/router'

/**
 * Offers a link from an empty picker to the page for adding such records, if the user has that page in a menu. The form
 * stays open.
 */
export const wayOnTo = (name: string) => {
  const page = menuPages().find(({ entry }) => entry.key === name)?.entry
  if (!page) return
  const go = () => void window.open(router.resolve(linkTo(page)).href, '_blank')
  return { text: t('shared.add_on_page', { page: t(page.label) }), go }
}
