interface Line {
  atWork: number
  /** Milliseconds that its work has taken. */
  used: number
  waiting: (() => void)[]
}

interface Places {
  /** How much work runs at the same time. */
  all: number
  /** How much of it may come from one line. */
  ofOne?: number
}

/** What counts of one piece of work. A page has quick requests beside its slow report, and these should not wait for long. */
const mostCounted = 100

/**
 * Lets some work run at a time. The rest waits, each caller's in a line of its own, and the line that has used the least
 * comes next: whoever floods the server waits for himself, and others hardly for him.
 */
export const fairTurns = ({ all, ofOne = all }: Places) => {
  const lines = new Map<string, Line>()
  /** The lines that wait and may send more to work. */
  const ready = new Set<Line>()
  let free = all
  /** What the line had used that sent somebody last. A new line begins there, so that it goes before no one for long. */
  let reached = 0
  /**
   * Of lines that have used the same, the newest and the oldest come by turns. So most who are only passing do not wait for a
   * multitude, and nobody waits for ever.
   */
  let newestFirst = false

  const queue = (line: Line) => {
    if (line.waiting.length && line.atWork < ofOne) ready.add(line)
  }
  const next = () => {
    let least: Line | undefined
    for (const line of ready)
      if (!least || line.used < least.used || (newestFirst && line.used === least.used)) least = line
    return least
  }
  const goOn = () => {
    for (let line = next(); free && line; line = next()) {
      ready.delete(line)
      reached = Math.max(reached, line.used)
      newestFirst = !newestFirst
      free--
      line.atWork++
      line.waiting.shift()!()
      queue(line)
    }
  }

  return async <T>(name: string, work: () => Promise<T>) => {
    const line = lines.get(name) ?? { atWork: 0, used: reached, waiting: [] }
    lines.set(name, line)
    // Who was away for long has not saved up turns.
    if (!line.waiting.length) line.used = Math.max(line.used, reached - mostCounted)
    await new Promise<void>(enter => {
      line.waiting.push(enter)
      queue(line)
      goOn()
    })
    const began = performance.now()
    try {
      return await work()
    } finally {
      line.used += Math.min(performance.now() - began, mostCounted)
      free++
      line.atWork--
      queue(line)
      if (!line.atWork && !line.waiting.length) lines.delete(name)
      goOn()
    }
  }
}
