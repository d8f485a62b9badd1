import { onMounted, ref } from 'vue'
import { companyLogo, settingPicture } from '@/components/print/company-picture'
import { imageUrlToDataUrl } from '@/core/helpers/files'

/**
 * The company's logo, or the suite's, in a form that a picture of the page can contain. Undefined if it cannot be read.
 */
export const usePrintedLogo = () => {
  const logo = ref<string | null>()
  onMounted(async () => {
    const address = settingPicture('general.app_logo') ?? companyLogo()
    logo.value = await imageUrlToDataUrl(address).catch(() => null)
  })
  return logo
}
