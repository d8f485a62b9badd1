import { expect, test } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { runningBalanceAt } from './balance'
import GaAccountForm from './components/GaAccountForm.vue'
import { amountOf, percentageOf } from './cost-split'

test.each([
  ['a debtor account', [{ debit: 100 }, { credit: 30 }], true, [150, 120]],
  ['a creditor account', [{ debit: 100 }, { credit: 30 }], false, [-50, -20]],
  [
    'a document of noon before a payment of the morning, as texts',
    [
      { date: '2026-03-01T12:00:00Z', debit: '0.20' },
      { date: '2026-03-01T08:00:00Z', credit: '0.10' },
    ],
    true,
    [50.2, 50.1],
  ],
])('running balances from 50: %s', (_, lines, isDebtor, balances) =>
  expect(lines.map(line => runningBalanceAt(lines, line, '50', isDebtor))).toEqual(balances),
)

test('a share is rounded to its currency, and no share of nothing is 0%', () => {
  expect(['EGP', 'OMR'].map(currency => amountOf(15, 12.34, currency))).toEqual([1.85, 1.851])
  expect([percentageOf(150, 200), percentageOf(300, 200), percentageOf(5, 0)]).toEqual([75, 100, 0])
})

test.each([true, false])('a new account is a debtor like its main account: %s', async is_debtor => {
  fakeServer()
  const form = shallowRef<InstanceType<typeof GaAccountForm>>()
  const { root } = mount({ render: () => h(GaAccountForm, { ref: form }) })
  form.value!.open(undefined, { id: 5, name: 'Expenses', is_debtor } as any)
  await nextTick()
  expect(root.textContent!.includes('ga.debtor')).toBe(is_debtor)
})
