import { build } from '@/core/build'
import { detailOf } from '@/core/stores/file-manager'
import { useSettingsStore } from '@/core/stores/settings'

/** The address of the picture in a setting: `settingPicture('invoices.logo')`. */
export const settingPicture = (address: string) => {
  const [file] = useSettingsStore().find(address)?.files ?? []
  return file && detailOf(file)?.original_url
}

/** Printed if a company has no logo. */
const suiteLogo = () => `${build.uri}assets/img/default-logo.svg`

/** The logo for documents without their own: that of the company's invoices, or else the company's. */
export const companyLogo = () => settingPicture('invoices.logo') ?? settingPicture('general.app_logo') ?? suiteLogo()
