import { isolatedIn } from '@contract/isolated'
import dayjs from 'dayjs'
import { ref, shallowReactive } from 'vue'
import { applyDirection, loadDirection, type Direction } from './direction'

export type Locale = 'en' | 'ar'
/** The texts that come first are those of the pages before the login; the apps' texts come with the first app page. */
export type MessageScope = 'first' | 'apps'
type Messages = Record<string, Record<string, string>>

export const locales: { code: Locale; label: string; direction: Direction }[] = [
  { code: 'ar', label: 'العربية', direction: 'rtl' },
  { code: 'en', label: 'English', direction: 'ltr' },
]
/** The languages in which records carry texts, in the order in which forms ask for them. */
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

/** Everything the language needs is there before the page turns to it, so nothing shows half-translated. */
export const changeLocale = async (code: Locale) => {
  const scope = loaded.has(`${locale.value} apps`) ? 'apps' : 'first'
  await Promise.all([loadMessages(code, scope), loadDirection(directionOf(code))])
  switchLocale(code)
}

const find = (key: string) => {
  const [namespace] = key.split('.', 1)
  const tables = catalogues[locale.value]
  const table = Object.hasOwn(tables, namespace) ? tables[namespace] : {}
  const name = key.slice(namespace.length + 1)
  // Tables are flat: a name may hold dots, and may begin other names.
  const text = Object.hasOwn(table, name) ? table[name] : undefined
  return typeof text === 'string' ? text : undefined
}

/** A number, a code or a name as it stands beside other words, also Arabic ones. */
export const isolated = (value: unknown) => isolatedIn(locale.value, value)

/** The text of a message key; whatever is no key, such as a text of the server, comes back unchanged. */
export const t = (key: string | null | undefined, values?: Record<string, unknown>): string => {
  if (!key) return ''
  const text = find(key.trim())
  if (text === undefined || !values) return text ?? key
  return text.replace(/(#?)\{([^{}]+)\}/g, (placeholder, sign, name) =>
    name in values ? isolated(sign + (values[name] ?? '')) : placeholder,
  )
}

export const comma = () => (locale.value === 'ar' ? '،' : ',')

export const listed = (names: readonly unknown[]) => names.join(`${comma()} `)

/** The forms that a noun takes after a number, in the order in which a text lists them. */
const pluralForms: Record<Locale, Intl.LDMLPluralRule[]> = {
  en: ['one', 'other'],
  ar: ['zero', 'one', 'two', 'few', 'many', 'other'],
}

/** "3 actions", of a text that lists the language's forms, as "# action|# actions". */
export const counted = (key: string, count: number) => {
  const forms = t(key).split('|')
  const place = pluralForms[locale.value].indexOf(new Intl.PluralRules(locale.value).select(count))
  return (forms[place] ?? forms.at(-1)!).replace('#', count.toLocaleString('en'))
}

export type LocalName = Partial<Record<Locale, string | null>>

export const localName = (name: LocalName | null | undefined) => name?.[locale.value] || name?.en || name?.ar || ''
