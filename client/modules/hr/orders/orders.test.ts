/*
 * Opens three forms on an approved record from a fake server, changes the text area, submits, and
 * inspects the PUT request. The execution status must be absent from it, so that correcting a text
 * cannot overwrite a status set by somebody else. Each row of the table gives the path, the form,
 * the values to load and the key of the text.
 */
import { expect, test, vi } from 'vitest'
import type { App } from 'vue'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import HrAbsenceForm from '../attendance/HrAbsenceForm.vue'
import HrAttendanceOrderForm from './HrAttendanceOrderForm.vue'
import HrLoanOrderForm from './HrLoanOrderForm.vue'

const period = { starts_at: '2026-03-01T08:00:00.000Z', ends_at: '2026-04-01T08:00:00.000Z' }
const days = { absent_starts_at: '2026-03-01', absent_ends_at: '2026-03-02' }
const scheduled_payments = [{ id: 1, amount: 50, pay_at: '2026-03-20', status: 'pending' }]

test.each([
  ['absences', HrAbsenceForm, { type: 'paid_vacation', vacation_type: 'casual', ...days }, 'reason'],
  ['attendance-orders', HrAttendanceOrderForm, { type: 'delay', ...period }, 'reason'],
  ['loan-orders', HrLoanOrderForm, { loan_amount: 50, ...period, scheduled_payments }, 'notes'],
])(
  'who corrects the words of one of the %s leaves its execution as others have set it',
  async (path, Form, values, words) => {
    const at = `modules/human-resources/${path}/3`
    const order = { id: 3, employee: { id: 4, name: 'Karim' }, is_approved: true, apply_status: 'pending', ...values }
    const server = fakeServer({ [`GET ${at}`]: { data: order }, [`PUT ${at}`]: { data: order } })
    let form!: { open(id: number): Promise<void> }
    const asOwner = (app: App) => {
      installMixin(app)
      useAuthStore().member = { id: 1, is_owner: true }
    }
    const { root } = mount(Form, { ref: (shown: any) => (form = shown) }, {}, asOwner)
    await form.open(3)
    // A null result would end the wait at once, so a missing text area is turned into a rejection,
    // which makes `waitFor` try again.
    const text = await vi.waitFor(() => root.querySelector('textarea') ?? Promise.reject(new Error('No text')))
    text.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    text.value = 'Corrected'
    // Setting `value` from a script fires no event, so the form learns of the new text only
    // through this one.
    text.dispatchEvent(new Event('input', { bubbles: true }))
    root.querySelector('form')!.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true }))
    // This wait must come before the next check, which looks at the last request too and could
    // otherwise pass on an earlier one.
    await vi.waitFor(() => expect(server.sent.at(-1)).toMatchObject({ method: 'PUT', data: { [words]: 'Corrected' } }))
    expect(server.sent.at(-1)!.data).not.toHaveProperty('apply_status')
  },
)
