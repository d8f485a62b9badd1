import './prepare.mjs'
import { spawn } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { relative } from 'node:path'
import { format, projects, runLanes, style, tests, types } from './steps.mjs'

const usage = `npm run check -- <app or path> ... [--types] [--style] [--tests] [--browser]

Checks types, style and format and runs the unit and server tests of these apps, folders or files.
With flags, only what they name; --browser runs an app's journeys and opens each of its pages, and --watch stays
and runs the tests again, within seconds, whenever a file has changed.`

const refuse = message => {
  console.error(message)
  process.exit(2)
}

const given = process.argv.slice(2)
const flags = given.filter(word => word.startsWith('--')).map(word => word.slice(2))
const names = given.filter(word => !word.startsWith('--'))

const foldersOf = app => [`client/modules/${app}`, `server/modules/${app}`].filter(existsSync)
const apps = names.filter(name => /^[\w-]+$/.test(name) && foldersOf(name).length)
const paths = names.flatMap(name => {
  if (apps.includes(name)) return [...foldersOf(name), ...[`e2e/${name}.test.ts`].filter(existsSync)]
  return existsSync(name) ? [relative('.', name) || '.'] : refuse(`There is no app, folder or file "${name}".`)
})

/** The tests of a path. For a file that is the test beside it. */
const testsIn = path => (statSync(path).isDirectory() ? `${path}/` : path.replace(/(\.test)?\.\w+$/, '.test.ts'))
/**
 * They find what an app still lacks: a text, a name for the audit log or for a column of a spreadsheet, a right that a
 * company can give for each page or that the server should ask for, a rule of the form that an import goes round.
 */
const tellingGaps = [
  'client/locales/catalogue.test.ts',
  'client/modules/rights.test.ts',
  'server/modules/audits/audits.test.ts',
  'server/exports.test.ts',
  'server/core/endpoint.test.ts',
  'server/imports.test.ts',
]
const walked = apps.filter(app => existsSync(`client/modules/${app}/index.ts`))

const steps = {
  types: [types(paths)],
  style: [style(paths), format(paths)],
  tests: [
    tests('tests', ['unit', 'server'], [...paths.map(testsIn), ...(apps.length ? tellingGaps : [])], {
      APPS: apps.join(),
    }),
  ],
  browser: [
    tests('browser', ['browser'], [...paths.map(testsIn), ...(walked.length ? ['e2e/every-page.test.ts'] : [])], {
      WALK: walked.join(),
    }),
  ],
}
if (!names.length || flags.some(flag => flag !== 'watch' && !Object.hasOwn(steps, flag))) refuse(usage)

if (flags.includes('watch')) {
  const watching = spawn(
    'node_modules/.bin/vitest',
    ['watch', ...projects(['unit', 'server']), ...paths.map(testsIn)],
    {
      stdio: 'inherit',
    },
  )
  watching.on('exit', status => process.exit(status ?? 0))
} else await runLanes([(flags.length ? flags : ['types', 'style', 'tests']).flatMap(flag => steps[flag])])
