/*
 * Opens the customer of a lead, and links the lead first if it has none. Duplicates reported by
 * the server end the attempt with a warning, whose heading and text are made by the two functions
 * at the top.
 */
import type { LeadDuplicate } from '@contract/leads'
import type { CrmLead } from '@server/modules/leads/record'
import { ref } from 'vue'
import { t } from '@/core/i18n'
import { useAlertStore } from '@/core/stores/alert'
import { useCrmStore } from '../store'

/**
 * Faults go before the phone number, and the company stands in only when the number is null or
 * undefined.
 */
export const duplicateText = ({ contact_phone, company, faults }: LeadDuplicate) =>
  faults ? `${company}: ${faults}` : (contact_phone ?? company)

/**
 * The list must not be empty, as the first entry is read. A single entry with faults decides the
 * heading for all.
 */
export const duplicatesHeading = (duplicates: LeadDuplicate[]) => {
  if (duplicates.some(({ faults }) => faults)) return 'crm.please_complete_these_leads'
  return duplicates[0].contact_phone
    ? 'crm.please_fix_phone_duplications_for_these_numbers'
    : 'crm.please_fix_phone_duplications_for_these_names'
}

/** Opens the customer of a lead. If there is none yet, he is created first. One lead at a time. */
export const useSingleLink = (openCustomer: (id: number) => unknown) => {
  const [crm, alerts] = [useCrmStore(), useAlertStore()]
  const linking = ref<number>()

  const link = async (id: number) => {
    const waiting = alerts.add({
      type: 'info',
      title: t('crm.linking_a_lead_to_company'),
      message: t('crm.we_are_creating_company_for_this_lead_please_wait'),
    })
    // The waiting message goes away after a failure too.
    const duplicates = await crm.linkLeads(id).finally(() => alerts.remove(waiting))
    // Linking returns only duplicates, so the lead is read again to learn its new `customer_id`.
    // With duplicates the result is undefined and no customer is opened.
    if (!duplicates.length) return (await crm.reloadLead(id)).customer_id
    const message = duplicates.map(duplicateText).join(', ')
    alerts.add({ type: 'warning', title: t(duplicatesHeading(duplicates)), message, displaySeconds: 8 })
  }

  const linkOrOpen = async ({ id, customer_id }: CrmLead) => {
    if (customer_id) return openCustomer(customer_id)
    // Blocks every other lead as well while one is being linked. Leads that have a customer still
    // open at once.
    if (linking.value) return
    linking.value = id
    // An error has already been shown.
    const made = await link(id).catch(() => undefined)
    // Also reached after an error, since it was caught above. Otherwise no further lead could be
    // linked.
    linking.value = undefined
    if (made) openCustomer(made)
  }

  return { linking, linkOrOpen }
}
