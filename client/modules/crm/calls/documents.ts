import { quotationResults } from '@contract/crm'
import { ref } from 'vue'
import { useRouter } from 'vue-router'
import { leadsTo } from '@/core/router/access'
import { useTenantStore } from '@/core/stores/tenant'
import { useInvoicesStore } from '@/modules/invoices/store'
import { useCrmStore } from '../store'
import type { CrmCall } from './store'

type CallDocument = 'invoice' | 'quotation'

/** The kind of document that the result of a call leads to. */
export const documentAskedBy = ({ result }: Pick<CrmCall, 'result'>): CallDocument =>
  quotationResults.includes(result) ? 'quotation' : 'invoice'

/** Opens the invoices app for a call. `left` is called when the page is left, which unsaved work may prevent. */
export const useCallDocuments = (left?: () => void) => {
  const router = useRouter()
  const busy = ref(false)

  const isOffered = () => {
    const has = useTenantStore().$hasAnyApp('invoices', 'crm_invoices')
    return has && leadsTo(router, { name: 'invoices_invoices_create' })
  }

  /** Uses the stored call, not the values of a form or an old row. */
  const create = async (id: number) => {
    if (busy.value) return
    busy.value = true
    const call = await useCrmStore()
      .getCall(id, true)
      .catch(() => undefined)
    busy.value = false
    if (!call) return
    const page = { name: `invoices_${documentAskedBy(call)}s_create` }
    if (!(await useInvoicesStore().openPrefilled(router, { target: call, invoiceable: call.customer }, page))) left?.()
  }

  const view = async (call: CrmCall, kind: CallDocument) => {
    const invoice_id = call[kind]!.id
    if (!(await router.push({ name: `invoices_${kind}s_edit`, params: { invoice_id } }))) left?.()
  }

  return { busy, isOffered, create, view }
}
