import { nextTick } from 'vue'

const attempts = 50

/** Repeats an action until it succeeds, for controls and outside libraries that may not be ready yet. */
export const retry = async (action: () => unknown, pause = 200): Promise<true> => {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      await action()
      return true
    } catch {
      await new Promise(resolve => setTimeout(resolve, pause))
    }
  }
  throw `failed ${attempts} times`
}

export const retryAfterRender = async (action: () => unknown, pause = 200) => {
  await nextTick()
  return retry(action, pause)
}

/** A store refuses a search while the same list is loading. This repeats the search until it gets an answer. */
export const untilAnswered = async <Answer>(ask: () => Promise<Answer | undefined>, pause = 200) => {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    const answer = await ask()
    if (answer !== undefined) return answer
    await new Promise(resolve => setTimeout(resolve, pause))
  }
}
