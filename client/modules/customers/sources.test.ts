/*
 * Loads the real Arabic messages and collects the labels that still contain Latin letters.
 */
import { expect, test } from 'vitest'
import { addMessages, locale } from '@/core/i18n'
import shared from '@/locales/ar/shared.json'
import { sourceOptions } from './sources'

test('in Arabic only the names of products stay in Latin letters among the marketing sources', () => {
  addMessages('ar', { shared })
  locale.value = 'ar'
  const latin = sourceOptions()
    .map(({ label }) => label)
    .filter(text => /[a-z]/i.test(text))
  // The joined text also fixes the order, so reordering the contract's sources fails here.
  expect(latin.join(', ')).toBe(
    'Google, Facebook, Instagram, Linkedin, TikTok, WhatsApp, Olx, Messenger, Twitter, SnapChat, Telegram, Property Finder, Aqarmap',
  )
})
