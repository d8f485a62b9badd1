import { getCountryCallingCode, type CountryCode } from 'libphonenumber-js/min'
import { defineStore } from 'pinia'
import { checkPhoneNumber } from '@/components/people/phone-number'
import { withKey } from '@/core/once'
import { platform } from '@/core/platform'
import { useAuthStore } from '@/core/stores/auth'
import { agreed } from '@/core/stores/dialogs'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { t } from '@/core/i18n'
import { useCrmStore } from '../store'
import type { CrmCallLog } from './store'

type Called = { phone_number: string; country_code: string }

/** The zero with which a number begins at home is not dialled after the country's code. */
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

/** The pad and the call that runs. It outlives the dial page, since a call does. */
export const useDialStore = defineStore('crm-dial', {
  state: () => ({
    number: '',
    country: 'EG' as CountryCode,
    dialling: false,
    /** Who has been called, until the phone says that the call has begun. */
    placed: undefined as Called | undefined,
    running: undefined as (Called & { since: number }) | undefined,
    saving: false,
    /** Calls that have ended and that the server does not have yet. */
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
      // A call needs no network: it goes ahead where nobody can say whose the number is.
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
        // The failure has been shown; the page offers to try again.
      } finally {
        this.saving = false
      }
    },
  },
})
