import { expect, test } from 'vitest'
import { readTranslations } from './translations'

test('the settings of a page do not carry its content along', () => {
  const stored = [{ locale: 'en' as const, title: 'Home', content: '{"m-1":"Hello"}' }]
  expect(readTranslations(stored, () => ({ title: '', seo: {} }))).toEqual({
    en: { title: 'Home', seo: {} },
    ar: { title: '', seo: {} },
  })
})
