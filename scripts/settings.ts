/*
 * Turns each setting definition into a row of a Markdown table and puts the table between the two
 * markers in README.md, keeping the text around them.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { clientSettingDefinitions } from '../contract/client-settings'
import { serverSettingDefinitions } from '../server/settings'

/** Writes the README's table of settings from the places where they are defined. */
const settings = [
  ...Object.entries(serverSettingDefinitions).map(([variable, definition]) => [variable, ...definition]),
  ...Object.values(clientSettingDefinitions),
]
/**
 * An empty standard value leaves its cell empty instead of showing a pair of backticks.
 */
const rows = settings.map(
  ([variable, value, meaning]) => `| \`${variable}\` | ${value && `\`${value}\``} | ${meaning} |`,
)
const table = ['| variable | standard value | what it is |', '|---|---|---|', ...rows].join('\n')

const readme = readFileSync('README.md', 'utf8')
// The flag s lets the dot match across lines, so the whole old table goes. Without both markers
// the text is written back unchanged.
writeFileSync(
  'README.md',
  readme.replace(
    /(<!-- settings -->\n).*(<!-- end of settings -->)/s,
    (_, start, end) => `${start}\n${table}\n\n${end}`,
  ),
)
