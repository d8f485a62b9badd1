import { useRouter } from 'vue-router'
import { build } from '@/core/build'

/** In the phone app calls begin on the CRM's dial page, elsewhere in whatever the device calls with. */
export const useDialer = () => {
  const router = useRouter()
  const dial = (phone: string) => {
    if (build.isMobile && router.hasRoute('crm_calls_dial'))
      void router.push({ name: 'crm_calls_dial', query: { phone } })
    else window.open(`tel:${phone}`, '_self')
  }
  return { dial }
}
