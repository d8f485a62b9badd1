interface Line {
  atWork: number
  waiting: (() => void)[]
}

interface Places {
  /** How much work runs at the same time. */
  all: number
  /** How much of it may come from one line. */
  ofOne?: number
  /** Who comes anew is next. So somebody who is only passing does not wait for many who keep on sending. */
  newestFirst?: boolean
}

/**
 * Lets some work run at a time. The rest waits, each caller's in a line of its own, and the lines take turns: whoever floods
 * the server waits for himself, and others hardly for him.
 */
export const fairTurns = ({ all, ofOne = all, newestFirst }: Places) => {
  const lines = new Map<string, Line>()
  /** The lines that wait and may send more to work. */
  const ready: Line[] = []
  let free = all

  const goOn = () => {
    while (free && ready.length) {
      const line = ready.shift()!
      free--
      line.atWork++
      line.waiting.shift()!()
      queue(line)
    }
  }
  const queue = (line: Line, isNew = false) => {
    if (!line.waiting.length || line.atWork === ofOne || ready.includes(line)) return
    if (isNew && newestFirst) ready.unshift(line)
    else ready.push(line)
  }

  return async <T>(name: string, work: () => Promise<T>) => {
    const isNew = !lines.has(name)
    const line = lines.get(name) ?? { atWork: 0, waiting: [] }
    lines.set(name, line)
    await new Promise<void>(enter => {
      line.waiting.push(enter)
      queue(line, isNew)
      goOn()
    })
    try {
      return await work()
    } finally {
      free++
      line.atWork--
      queue(line)
      if (!line.atWork && !line.waiting.length) lines.delete(name)
      goOn()
    }
  }
}
