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
