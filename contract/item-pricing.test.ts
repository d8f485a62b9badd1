import { expect, test } from 'vitest'
import { commissionOn, priceFor, repriced, type ItemPricingRule } from './item-pricing'

const item = { price: 80, cost: 40, category_prices: [{ category_id: 1, price: 10.05 }] }

test.each<[string, Partial<ItemPricingRule>, number | undefined, number, number]>([
  ['the base price', { amount: -5.5 }, undefined, 80, 74.5],
  ['the cost', { target: 'cost', type: 'multiply', amount: 1.25 }, undefined, 80, 50],
  ['a price of the category, half a cent up', { type: 'multiply', amount: 0.1 }, 1, 10.05, 1.01],
  ['the base price for a category', { fund: 'base', amount: 2 }, 2, 80, 82],
  ['no price', { target: 'cost', amount: 2 }, 2, 0, 0],
])('a rule starts from %s', (_, rule, category, current, next) => {
  const whole: ItemPricingRule = { fund: 'self', target: 'price', type: 'flat_amount', amount: 0, ...rule }
  expect(repriced(item, whole, 'EGP', category)).toEqual({ current, next })
})

test('a price has the decimals of its currency', () => {
  const tenth: ItemPricingRule = { fund: 'self', target: 'price', type: 'multiply', amount: 0.1 }
  expect(['JPY', 'EGP', 'KWD'].map(currency => repriced(item, tenth, currency, 1).next)).toEqual([1, 1.01, 1.005])
})

test('a customer pays the price of his category, else the base price', () => {
  expect([1, 2, null].map(category => priceFor(item, category))).toEqual([10.05, 80, 80])
})

test('commission is a part of the amount, or so much a unit', () => {
  const line = { amount: 600, quantity: 3 }
  expect(commissionOn({ commission_type: 'percentage', commission_rate: 2.5 }, line)).toBe(15)
  expect(commissionOn({ commission_type: 'flat', commission_rate: 2.5 }, line)).toBe(7.5)
})
