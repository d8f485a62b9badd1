import './prepare.mjs'
import { availableParallelism, totalmem } from 'node:os'
import { needChromium, needPostgres } from './programs.mjs'
import { format, runLanes, style, tests, types } from './steps.mjs'

const given = process.argv.slice(2)
const alsoPostgres = given.includes('--postgres')
const args = given.filter(word => word !== '--postgres')

needChromium()
if (alsoPostgres) needPostgres()

/** Everything at once keeps the machine busy, so journeys wait longer. */
process.env.BUSY = '1'

const memory = Math.min(totalmem(), process.constrainedMemory() || Infinity)
const sideBySide = memory > 15 * 2 ** 30

/** A worker with its database or its browser needs about a gigabyte of memory. */
const workersFor = share => Math.max(1, Math.floor(Math.min(share, memory / 2 ** 31)))
const cores = availableParallelism()
const step = (name, projects, share = 0.4, given = args) =>
  tests(name, projects, [`--maxWorkers=${workersFor(sideBySide ? cores * share : cores - 1)}`, ...given])

const onPostgres = step('server tests on PostgreSQL', ['server'])
onPostgres.command.unshift(process.execPath, 'scripts/with-postgres.mjs')

// The lanes take about the same time. Journeys often wait for their pages, so more of them run at once.
const lanes = [
  [types(), ...(alsoPostgres ? [onPostgres] : [])],
  [step('server tests', ['server']), step('unit tests', ['unit'])],
  [step('browser tests', ['browser'], 0.5), style(['.']), format(['.'])],
]
const results = await runLanes(sideBySide ? lanes : [lanes.flat()])

// A busy machine can make a journey miss a moment. So if at most five files have failed, they run once more, alone and
// with new data, and then only that counts.
const few = /^(\d+) passed, (\d+) failed, (\d+) skipped in (e2e\/\S+(?: e2e\/\S+){0,4})$/m
const first = results.map(({ output }) => few.exec(output)).find(Boolean)
const again = files => step('browser tests, once more', ['browser'], 0.4, files)
const [second] = first ? await runLanes([[again(first[4].split(' '))]]) : []
if (second) results.push(second)

const counts = results.map(({ ok, output }) => {
  const [, passed = 0, failed = 0, skipped = 0] = /^(\d+) passed, (\d+) failed, (\d+) skipped$/m.exec(output) ?? []
  return [Number(passed), Number(failed) || Number(!ok), Number(skipped)]
})
// These files have been counted twice.
if (second) counts.push(first.slice(1, 4).map(count => -count))
const [passed, failed, skipped] = [0, 1, 2].map(place => counts.reduce((sum, count) => sum + count[place], 0))
if (second && !failed) process.exitCode = 0
// What has failed stands last, too, since of a long log often only the end is kept.
for (const { ok, output } of results) if (!ok) console.log(output.replaceAll(/^.*✓.*\n/gm, ''))
console.log(`\n${results.map(({ verdict }) => verdict).join('\n')}`)
console.log(`\n${passed} passed, ${failed} failed, ${skipped} skipped`)
