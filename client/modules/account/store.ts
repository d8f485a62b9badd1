import type { AnyRecord } from '@/core/crud'
import { buildFormData } from '@/core/http'
import { appStore } from '@/core/store'
import { useAuthStore } from '@/core/stores/auth'

export const useAccountStore = appStore('account', 'account', {}, (_, store) => ({
  updatePassword: (payload: { oldPassword: string; newPassword: string }) => store.send('/password', payload),
  updateAvatar: async (payload: { avatar: File }) => {
    const answer = await store.send('/avatar', buildFormData(payload))
    const { user } = useAuthStore()
    if (user) user.avatar = answer.data
    return answer
  },
  updateCustomerData: async (payload: AnyRecord) => {
    const answer = await store.send('/customer', payload)
    useAuthStore().customer = answer.data
    return answer
  },
}))
