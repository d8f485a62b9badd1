import { isolatedIn } from '@contract/isolated'
import dayjs from 'dayjs'
import { ref, shallowReactive } from 'vue'
import { applyDirection, loadDirection, type Direction } from './direction'

export type Locale = 'en' | 'ar'
/**
 * "first" are the texts of the pages before the login. The texts of the apps are loaded with the first page of an app.
 */
type MessageScope = 'first' | 'apps'
type Messages = Record<string, Record<string, string>>

export const locales: { code: Locale; label: string; direction: Direction }[] = [
  { code: 'ar', label: 'العربية', direction: 'rtl' },
  { code: 'en', label: 'English', direction: 'ltr' },
]
/** The languages for texts in records, in the order in which forms show them. */
export const supportedLocales: Locale[] = ['en', 'ar']
const localeKey = 'qv_locale'

const catalogues = shallowReactive<Record<Locale, Messages>>({ en: {}, ar: {} })
const loaded = new Map<string, Promise<void>>()

const sources: Record<Locale, Record<MessageScope, () => Promise<{ default: Record<string, unknown> }>>> = {
  en: { first: () => import('./messages/en'), apps: () => import('./messages/en-apps') },
  ar: { first: () => import('./messages/ar'), apps: () => import('./messages/ar-apps') },
}

export const storedLocale = (): Locale => {
  const stored = localStorage.getItem(localeKey)
  const known = locales.find(({ code }) => code === stored)
  return known?.code ?? (navigator.language?.startsWith('ar') ? 'ar' : 'en')
}

export const locale = ref<Locale>(storedLocale())

export const directionOf = (code: Locale) => locales.find(known => known.code === code)!.direction

export const addMessages = (code: Locale, namespaces: Record<string, unknown>) => {
  catalogues[code] = { ...catalogues[code], ...(namespaces as Messages) }
}

const namespacesOf = (files: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(files).map(([path, table]) => [path.replace(/^.*\/|\.json$/g, ''), table]))

const loadScope = (code: Locale, scope: MessageScope) => {
  const key = `${code} ${scope}`
  if (!loaded.has(key)) {
    const loading = sources[code][scope]().then(files => addMessages(code, namespacesOf(files.default)))
    loaded.set(key, loading)
    loading.catch(() => loaded.delete(key))
  }
  return loaded.get(key)!
}

export const loadMessages = async (code: Locale, scope: MessageScope = 'first') => {
  await Promise.all([loadScope(code, 'first'), scope === 'apps' && loadScope(code, 'apps')])
}

export const switchLocale = (code: Locale) => {
  localStorage.setItem(localeKey, code)
  locale.value = code
  dayjs.locale(code)
  document.documentElement.lang = code
  applyDirection(directionOf(code))
}

/** Loads everything that a language needs before switching to it, so that no page is half translated. */
export const changeLocale = async (code: Locale) => {
  const scope = loaded.has(`${locale.value} apps`) ? 'apps' : 'first'
  await Promise.all([loadMessages(code, scope), loadDirection(directionOf(code))])
  switchLocale(code)
}

const find = (key: string, code: Locale) => {
  const [namespace] = key.split('.', 1)
  const tables = catalogues[code]
  const table = Object.hasOwn(tables, namespace) ? tables[namespace] : {}
  const name = key.slice(namespace.length + 1)
  // Tables are flat, because a key can contain dots and can be the beginning of another key.
  const text = Object.hasOwn(table, name) ? table[name] : undefined
  return typeof text === 'string' ? text : undefined
}

/** A number, code or name for use next to other words, including Arabic ones. */
export const isolated = (value: unknown) => isolatedIn(locale.value, value)

/** The text of a message key. Anything that is not a key, such as a text from the server, is returned unchanged. */
export const t = (key: string | null | undefined, values?: Record<string, unknown>): string => {
  if (!key) return ''
  const text = find(key.trim(), locale.value)
  if (text === undefined || !values) return text ?? key
  return text.replace(/(#?)\{([^{}]+)\}/g, (placeholder, sign, name) =>
    name in values ? isolated(sign + (values[name] ?? '')) : placeholder,
  )
}

/** The text of a message key in another language than the page's. Call `loadMessages` for that language before. */
export const textIn = (code: Locale, key: string) => find(key, code) ?? key

export const comma = () => (locale.value === 'ar' ? '،' : ',')

export const listed = (names: readonly unknown[]) => names.join(`${comma()} `)

/** A text for whichever language is asked for later. */
export const inEachLanguage = (key: string): LocalName => ({
  get en() {
    return textIn('en', key)
  },
  get ar() {
    return textIn('ar', key)
  },
})

/** The plural forms of each language, in the order in which texts list them. */
const pluralForms: Record<Locale, Intl.LDMLPluralRule[]> = {
  en: ['one', 'other'],
  ar: ['zero', 'one', 'two', 'few', 'many', 'other'],
}

/** A text such as "3 actions". The message lists the plural forms like "# action|# actions". */
export const counted = (key: string, count: number) => {
  const forms = t(key).split('|')
  const place = pluralForms[locale.value].indexOf(new Intl.PluralRules(locale.value).select(count))
  return (forms[place] ?? forms.at(-1)!).replace('#', count.toLocaleString('en'))
}

export type LocalName = Partial<Record<Locale, string | null>>

export const localName = (name: LocalName | null | undefined, code = locale.value) =>
  name?.[code] || name?.en || name?.ar || ''
