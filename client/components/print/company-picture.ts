import { build } from '@/core/build'
import { detailOf } from '@/core/stores/file-manager'
import { useSettingsStore } from '@/core/stores/settings'

/** Where the picture of a setting is read: `settingPicture('invoices.logo')`. */
export const settingPicture = (address: string) => {
  const [file] = useSettingsStore().find(address)?.files ?? []
  return file && detailOf(file)?.original_url
}

/** What a company prints that has no logo of its own. */
const suiteLogo = () => `${build.uri}assets/img/default-logo.svg`

/** The logo of a document that brings none: that of the company's invoices, else the company's own. */
export const companyLogo = () => settingPicture('invoices.logo') ?? settingPicture('general.app_logo') ?? suiteLogo()
