import { getCountryCallingCode, type CountryCode } from 'libphonenumber-js/min'
import { defineStore } from 'pinia'
import { checkPhoneNumber, defaultCountry } from '@/components/people/phone-number'
import { withKey } from '@/core/once'
import { platform } from '@/core/platform'
import { useAuthStore } from '@/core/stores/auth'
import { agreed } from '@/core/stores/dialogs'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { t } from '@/core/i18n'
import { useCrmStore } from '../store'
import type { CrmCallLog } from './store'

type Called = { phone_number: string; country_code: string }

/** The zero at the beginning of a local number is not dialled after the country code. */
const dialNumber = (typed: string, country: CountryCode) => {
  if (!typed || /^(\+|00)/.test(typed)) return typed
  const local = /^0[\d\s-]+$/.test(typed) ? checkPhoneNumber(typed, country) : undefined
  return local?.valid ? local.value : `+${getCountryCallingCode(country)}${typed}`
}

const callAnyway = () =>
  agreed({
    type: 'warning',
    title: t('shared.be_careful'),
    content: t('crm.dialing_number_belongs_to_existing_customer_warning'),
    positiveText: t('crm.call_anyway'),
  })

let listening = false

/** The number pad and the running call. They are in a store, because a call continues when the page is left. */
export const useDialStore = defineStore('crm-dial', {
  state: () => ({
    number: '',
    country: defaultCountry() as CountryCode,
    dialling: false,
    /** The person who is being called, until the phone reports that the call has begun. */
    placed: undefined as Called | undefined,
    running: undefined as (Called & { since: number }) | undefined,
    saving: false,
    /** Finished calls that are not stored on the server yet. */
    unsaved: [] as (Called & { duration: number })[],
    lastLog: undefined as CrmCallLog | undefined,
  }),
  getters: {
    called({ number, country }): Called {
      return { phone_number: dialNumber(number.trim(), country), country_code: getCountryCallingCode(country) }
    },
  },
  actions: {
    listen() {
      if (listening) return
      listening = true
      platform
        .watchCalls(state => (state === 'started' ? useDialStore().begin() : void useDialStore().end()))
        .catch(console.warn)
    },

    async dial() {
      const { called } = this
      if (!called.phone_number || this.dialling) return
      this.dialling = true
      // A phone call needs no network. So it begins even if the customer of the number cannot be found.
      const customer = await useSharedResourcesStore()
        .getCustomerByPhoneNumber(called.phone_number)
        .catch(() => null)
      const goes = !customer?.id || customer.member_id === useAuthStore().member?.id || (await callAnyway())
      this.dialling = false
      if (!goes) return
      this.placed = called
      await platform.placeCall(called.phone_number).catch(failure => {
        this.placed = undefined
        console.warn(failure)
      })
    },

    begin() {
      this.running ??= { ...(this.placed ?? this.called), since: Date.now() }
      this.placed = undefined
    },

    async end() {
      if (!this.running) return
      const { since, ...called } = this.running
      this.running = undefined
      if (!called.phone_number) return
      this.unsaved.push(withKey({ ...called, duration: Math.floor((Date.now() - since) / 1000) }))
      await this.save()
    },

    async save() {
      if (this.saving) return
      this.saving = true
      try {
        for (let [call] = this.unsaved; call; [call] = this.unsaved) {
          this.lastLog = await useCrmStore().storeCallLog(call)
          this.unsaved.shift()
          if (this.called.phone_number === call.phone_number) this.number = ''
        }
      } catch {
        // The error has already been shown. The page offers to try again.
      } finally {
        this.saving = false
      }
    },
  },
})
