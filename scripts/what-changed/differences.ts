import { isDeepStrictEqual } from 'node:util'
import type { Reading } from './reading'

type Found = (place: string, before: unknown, now: unknown) => void

const markOf = (row: any) => (row && typeof row === 'object' ? (row.id ?? row.code ?? row.name) : undefined)
const isMarked = (rows: unknown[]) =>
  rows.every(row => markOf(row) !== undefined) && new Set(rows.map(markOf)).size === rows.length

/** Reading itself changes these: the traffic, and who has seen an application. */
const changedByReading =
  /\.storage$|_bandwidth_usage$|\.viewed_at$|^modules\/human-resources\/job-applications.*\.updated_at$/

/** Tells each value that differs. Rows are matched by their ids, wherever they stand. */
const compare = (before: any, now: any, place: string, found: Found) => {
  if (isDeepStrictEqual(before, now)) return
  if (!before || !now || typeof before !== 'object' || typeof now !== 'object') return found(place, before, now)
  if (Array.isArray(before) && Array.isArray(now) && isMarked(before) && isMarked(now)) {
    const left = new Map(now.map(row => [markOf(row), row]))
    for (const row of before) {
      compare(row, left.get(markOf(row)), `${place}[]`, found)
      left.delete(markOf(row))
    }
    for (const row of left.values()) found(`${place}[]`, undefined, row)
    return
  }
  for (const name of new Set([...Object.keys(before), ...Object.keys(now)]))
    compare(before[name], now[name], Array.isArray(before) ? `${place}[]` : `${place}.${name}`, found)
}

interface Kind {
  isStatus: boolean
  isFigure: boolean
  count: number
  people: Set<string>
  example: string
}

const short = (value: unknown) => (value === undefined ? 'nothing' : JSON.stringify(value).slice(0, 90))

/**
 * What is refused or allowed now comes first. Then come figures, with those before that the owner sees unchanged, since
 * rights have changed there.
 */
const rankOf = ({ isStatus, isFigure, people }: Kind) => {
  if (isStatus) return 0
  if (isFigure) return people.has('owner') ? 2 : 1
  return 3
}

const mostShown = 250

/** Each kind of difference once, with an example: the same place in the answers of addresses that differ only by ids. */
export const describeDifferences = (before: Reading[], now: Reading[]) => {
  const kinds = new Map<string, Kind>()
  const present = new Map(now.map(reading => [`${reading.name} ${reading.path}`, reading]))
  for (const { name, path, status, body } of before) {
    const route = path.replace(/\?.*/, '').replace(/\/\d+/g, '/#')
    const note: Found = (place, one, other) => {
      const kind = `${route} ${place}`
      if (changedByReading.test(kind)) return
      const known = kinds.get(kind) ?? {
        isStatus: place === 'status',
        isFigure: typeof one === 'number' && typeof other === 'number',
        count: 0,
        people: new Set(),
        example: `${short(one)} -> ${short(other)}`,
      }
      kinds.set(kind, known)
      known.count++
      known.people.add(name)
    }
    const reading = present.get(`${name} ${path}`)!
    if (status !== reading.status) note('status', status, reading.status)
    else compare(body, reading.body, '', note)
  }
  const sorted = [...kinds].sort(([, one], [, other]) => rankOf(one) - rankOf(other))
  const shown = sorted
    .slice(0, mostShown)
    .map(([kind, { count, people, example }]) => `${kind}  (${count}x, ${[...people].join(', ')}): ${example}`)
  const rest = sorted.length > mostShown ? `, of which the first ${mostShown} stand above` : ''
  return [...shown, `${before.length} answers were compared; they differ in ${kinds.size} ways${rest}.`]
}
