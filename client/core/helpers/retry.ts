import { nextTick } from 'vue'

const attempts = 50

/** For an action on a widget or an outside library that may not be ready yet. */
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

/** A store turns other searches away while the same list loads: they are asked again until one is answered. */
export const untilAnswered = async <Answer>(ask: () => Promise<Answer | undefined>, pause = 200) => {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    const answer = await ask()
    if (answer !== undefined) return answer
    await new Promise(resolve => setTimeout(resolve, pause))
  }
}
