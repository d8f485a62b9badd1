import { onMounted, ref } from 'vue'
import { build } from '@/core/build'
import { imageUrlToDataUrl } from '@/core/helpers/files'
import { detailOf } from '@/core/stores/file-manager'
import { useSettingsStore } from '@/core/stores/settings'

/** The company's logo, or the suite's, in the form that a picture of the page can hold; nothing when it cannot be read. */
export const usePrintedLogo = () => {
  const logo = ref<string | null>()
  onMounted(async () => {
    const [file] = useSettingsStore().find('general.app_logo')?.files ?? []
    const address = (file && detailOf(file as any)?.original_url) ?? `${build.uri}assets/img/default-logo.svg`
    logo.value = await imageUrlToDataUrl(address).catch(() => null)
  })
  return logo
}
