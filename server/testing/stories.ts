import { vi } from 'vitest'
import { fixedRandom } from '../core/seeding'
import type { Answer } from './company'
import { withMoments, type Moments, type Step } from './moments'
import { randomTrade } from './random-trade'

const day = 86_400_000
/** As many steps are done in the weeks before, and as many today. */
const half = 8

/** Tells in what way a law is broken if these are all steps of the story. */
type Judge = (steps: Step[]) => Promise<string[]>

interface Story {
  here: Moments['here']
  /** How the company was set up. */
  setUp: Step[]
  /** Accounts and ids of whoever is kept in another currency than the company. */
  foreign: unknown[]
  /** All steps that were accepted. */
  steps: Step[]
  random: () => number
  isToday: (step: Step) => boolean
  /** One step more. Returns the answer if it was accepted. */
  go: (step: Step) => Promise<Answer | undefined>
  /** Lets the company go through exactly these steps, and returns whether all were accepted. */
  tell: (steps: Step[]) => Promise<boolean>
  /** A new step of today. */
  newStep: (step: Pick<Step, 'verb' | 'path' | 'headers' | 'body'>) => Step
}

/** Leaves out steps as long as the others still break the law. */
const shortest = async (all: Step[], judge: Judge) => {
  let [steps, broken] = [all, await judge(all)]
  for (let size = half; size >= 1; size /= 2)
    for (let from = steps.length - size; from > -size; from -= size) {
      const fewer = steps.filter((_, place) => place < from || place >= from + size)
      const still = await judge(fewer)
      if (still.length) [steps, broken] = [fewer, still]
    }
  return [...steps.map(told), '', ...broken.slice(0, 20)].join('\n')
}

/** Leaves out what is empty, and the records that a form sends along. */
const brief = (key: string, value: any) =>
  !value || value.length === 0 || (value.model_name && /\D/.test(key)) ? undefined : value
const told = ({ place, at, verb, path, body }: Step) =>
  `${new Date(at).toISOString().slice(0, 10)} #${place} ${verb} ${path} ${JSON.stringify(body, brief) ?? ''}`

/**
 * Tells random stories of one company, each from the start, until one breaks the law. The law looks at each story, and
 * answers how to judge it.
 */
export const tellStories = (
  seed: number,
  { stories, daysBack = 60 }: { stories: number; daysBack?: number },
  law: (story: Story) => Promise<Judge | undefined> | Judge | undefined,
) =>
  withMoments(async ({ here, steps, ask, keep }) => {
    // Some minutes ago, so that nothing lies in the future.
    const today = Date.now() - day / 100
    vi.setSystemTime(today - 40 * day)
    const trade = await randomTrade(seed, here)
    const [begin, forget, setUp] = [await keep(), trade.remember(), [...steps]]

    let done: Step[] = []
    const go = async (step: Step) => {
      const answer = await ask(step)
      if (answer.status >= 300) return undefined
      done.push(step)
      return answer
    }
    const tell = async (story: Step[]) => {
      if (done.some((step, place) => step !== story[place])) {
        await begin()
        done = []
      }
      for (const step of story.slice(done.length)) if (!(await go(step))) return false
      return true
    }
    const happen = async (at: number, daysBack: number) => {
      trade.dates.daysBack = daysBack
      for (let tries = 0; tries < 100; tries++) {
        const from = steps.length
        vi.setSystemTime(at)
        if ((await trade.next()).status < 300) return done.push(steps[from])
      }
    }
    const random = fixedRandom(seed)
    for (let story = 0; story < stories; story++) {
      await begin()
      done = []
      forget()
      trade.narrow()
      for (let step = 0; step < half; step++) await happen(today - (30 - 3 * step) * day, 60)
      for (let step = 0; step < half; step++) await happen(today, daysBack)
      const all = [...done]
      const judge = await law({
        here,
        setUp,
        foreign: trade.foreign,
        steps: all,
        random,
        isToday: ({ at }) => at === today,
        go,
        tell,
        newStep: step => steps[steps.push({ ...step, place: steps.length, at: today }) - 1],
      })
      if (judge && (await judge(all)).length) throw new Error(`Story ${story}:\n${await shortest(all, judge)}`)
    }
  })
