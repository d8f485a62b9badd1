import { setTimeout as pause } from 'node:timers/promises'
import { Refusal } from './refusal'

interface Line {
  waiting: { asked: number; enter(): void }[]
  atWork: number
  /** What waits here counts as asked for at this time, if it was asked for before. */
  notBefore: number
}

interface Places {
  /** How much work runs at the same time. */
  all: number
  /** How much of it may come from one line. */
  ofOne?: number
  /** Where a crowd never ends, whoever has come last is served first, unless he has taken much. Otherwise nobody is served in time. */
  latestFirst?: boolean
}

/** A line that takes more than this part of the places falls behind. */
const fairPart = 1 / 4
/** Milliseconds that each line has to spare, so that a page does not fall behind by its many requests. */
const spared = 1000
/** Milliseconds by which a line falls behind at most, so that nobody waits for ever. */
const mostBehind = 2000
/** What waits in one line at most, since all of it is kept in memory. In an office, browsers ask for six things at once each. */
const mostWaiting = 3000
/** Milliseconds after which somebody is told that too much of his waits. Otherwise he would ask again at once, for ever. */
const pauseOfRefused = 1000

/**
 * Lets some work run at a time. The rest waits, each caller's in a line of its own. Who has come first is served first, but who
 * takes much counts as having come later: whoever floods the server waits for himself, and others hardly for him.
 */
export const fairTurns = ({ all, ofOne = all, latestFirst = false }: Places) => {
  /** The line that has last got something to wait stands last. */
  const lines = new Map<string, Line>()
  /** The lines that wait and may send more to work. */
  const ready = new Set<Line>()
  let free = all

  const rankOf = ({ waiting: [{ asked }], notBefore }: Line) =>
    notBefore > asked ? notBefore : latestFirst ? -asked : asked
  const foremost = () => {
    let [first] = ready
    for (const line of ready) if (rankOf(line) < rankOf(first)) first = line
    return first
  }
  const queue = (line: Line) => {
    if (line.waiting.length && line.atWork < ofOne) ready.add(line)
  }
  const goOn = () => {
    while (free && ready.size) {
      const line = foremost()
      ready.delete(line)
      free--
      line.atWork++
      line.waiting.shift()!.enter()
      queue(line)
    }
  }
  /** Forgets lines that have nothing to do and are no longer behind. */
  const tidy = (now: number) => {
    for (const [name, { waiting, atWork, notBefore }] of lines) {
      if (waiting.length || atWork || notBefore > now - spared) return
      lines.delete(name)
    }
  }

  /** While he is served, a caller may turn out to belong into another line. Then this one is not his, and is not charged. */
  return async <T>(name: string, work: () => Promise<T>, isHis = () => true) => {
    const asked = performance.now()
    tidy(asked)
    const line = lines.get(name) ?? { waiting: [], atWork: 0, notBefore: 0 }
    if (line.waiting.length >= mostWaiting) {
      await pause(pauseOfRefused)
      throw new Refusal(429, 'too_many_at_once')
    }
    lines.delete(name)
    lines.set(name, line)
    await new Promise<void>(enter => {
      line.waiting.push({ asked, enter })
      queue(line)
      goOn()
    })
    const began = performance.now()
    try {
      return await work()
    } finally {
      const now = performance.now()
      const charged = (now - began) / (fairPart * all)
      if (isHis()) line.notBefore = Math.min(Math.max(line.notBefore, now - spared) + charged, now + mostBehind)
      free++
      line.atWork--
      queue(line)
      goOn()
    }
  }
}
