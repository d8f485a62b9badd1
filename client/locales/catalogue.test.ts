import { apiFolderNamespace, appPermissionKeys, appRegistry } from '@contract/apps'
import { models_translations } from '@contract/models'
import { unitChoices, unitExportColumns, unitFields, unitLabel } from '@contract/real-estates'
import { settingDefinitions } from '@contract/settings'
import { targetSheetColumns } from '@contract/targets'
import { expect, it } from 'vitest'
import { datePresets } from '@/components/date/presets'
import { contractTypeOptions } from '@/core/helpers/contracts'
import type { MenuEntry } from '@/core/router/app-module'
import { apps } from '@/modules'

const tables = import.meta.glob<Record<string, string>>('./*/*.json', { eager: true, import: 'default' })
const sources = import.meta.glob<string>(
  ['../**/*.{ts,vue}', '../../{contract,server}/**/*.ts', '!../**/*.test.ts', '!../../**/*.test.ts'],
  { eager: true, import: 'default', query: '?raw' },
)

const textsOf = (language: string) =>
  new Map<string, string>(
    Object.entries(tables)
      .filter(([path]) => path.startsWith(`./${language}/`))
      .flatMap(([path, table]) => {
        const namespace = path.replace(/^.*\/|\.json$/g, '')
        return Object.entries(table).map(([name, text]) => [`${namespace}.${name}`, text] as const)
      }),
  )
const texts = { English: textsOf('en'), Arabic: textsOf('ar') }
const keys = [...new Set([...texts.English.keys(), ...texts.Arabic.keys()])]
const namespaces = new Set(keys.map(key => key.split('.', 1)[0]))

/** The address of a setting looks like a message key. */
const settings = new Set(settingDefinitions.map(({ group, key }) => `${group}.${key}`))

/**
 * Finds texts such as "namespace.name" in quotes. Comments, names of spreadsheets and expressions in template
 * attributes (`:rows="team.members"`) are left out.
 */
const comments = /^\s*(\/\*[^]*?\*\/|\/\/.*|<!--[^]*?-->)/gm
const quoted = new RegExp(
  `(?<!\\s(?:[:@#]|v-)[^\\s"']*=)(["'\`])((?:${[...namespaces].join('|')})\\.(?!xlsx)[^"'\`\\n]+)\\1`,
  'g',
)
const named = Object.entries(sources).flatMap(([path, code]) =>
  Array.from(code.replace(comments, '').matchAll(quoted), ([, , key]) => ({ file: path.replace(/^(\.\.\/)+/, ''), key })),
)

const labelsOf = (entries: MenuEntry[]): string[] =>
  entries.flatMap(({ label, children = [] }) => [label, ...labelsOf(children)])

/** Keys that the code builds from values. */
const composed: Record<string, string[]> = {
  'core/router/report-pages.ts': labelsOf(apps.flatMap(({ menu = [] }) => menu)),
  'contract/apps.ts': Object.values(appRegistry).flatMap(app => [
    `apps.${app.key}`,
    ...appPermissionKeys(app).map(key => `${apiFolderNamespace(app.key)}.${key}`),
  ]),
  'contract/models.ts': Object.values(models_translations).map(String),
  'contract/real-estates.ts': [
    ...Object.values(unitChoices).flatMap(({ values, textOf }) => values.map(textOf).filter(key => key.includes('.'))),
    ...[...unitFields.map(({ key }) => key), ...unitExportColumns].map(unitLabel),
  ],
  'contract/targets.ts': targetSheetColumns.map(key => `crm.${key}`),
  'components/date/presets.ts': datePresets(['default', 'quarterly']).map(({ label }) => label),
  'core/helpers/contracts.ts': contractTypeOptions().map(({ value }) => `crm.contract_type_${value}`),
  'modules/tenancy/pages/Installing.vue': ['installing_your_app', 'app_installation_completed'].flatMap(name => [
    `shared.${name}`,
    `shared.${name}_tip`,
  ]),
}

const shown = (list: typeof named) => [...new Set(list.map(({ file, key }) => `${file}: ${key}`))]

it.each(Object.entries(texts))('has the %s text of every key that the code names', (_language, known) => {
  const written = named.filter(({ key }) => !key.includes('${') && !settings.has(key))
  const built = Object.entries(composed).flatMap(([file, list]) => list.map(key => ({ file, key })))
  expect(written.length).toBeGreaterThan(100)
  expect(shown([...written, ...built].filter(({ key }) => !known.has(key)))).toEqual([])
})

it('has texts for every head that the code completes with a value', () => {
  const fits = (template: string) => {
    const parts = template.split(/\$\{[^}]*\}/).map(part => part.replace(/[.$[\]]/g, '\\$&'))
    const pattern = new RegExp(`^${parts.join('.+')}$`)
    return keys.some(key => pattern.test(key))
  }
  expect(shown(named.filter(({ key }) => key.includes('${') && !fits(key)))).toEqual([])
})

it('says the same in both languages', () => {
  const placeholders = (text = '') => (text.match(/\{\w+\}/g) ?? []).sort().join()
  const faults = keys.filter(key => {
    const [english, arabic] = [texts.English.get(key), texts.Arabic.get(key)]
    const missing = [english, arabic].some(text => !text?.trim() || text === key)
    return missing || placeholders(english) !== placeholders(arabic)
  })
  expect(faults).toEqual([])
})
