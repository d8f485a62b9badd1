import { useRouter } from 'vue-router'
import { build } from '@/core/build'

/** In the phone app, calls begin on the CRM's dial page. On other devices, the system's own program makes the call. */
export const useDialer = () => {
  const router = useRouter()
  const dial = (phone: string) => {
    if (build.isMobile && router.hasRoute('crm_calls_dial'))
      void router.push({ name: 'crm_calls_dial', query: { phone } })
    else window.open(`tel:${phone}`, '_self')
  }
  return { dial }
}
