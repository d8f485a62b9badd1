import { randomId } from './helpers/random'

const mark = Symbol('key')

export const keyOf = (sent: unknown): string | undefined => (sent as { [mark]?: string } | undefined)?.[mark]

export const copyKey = (from: unknown, to: object) => void Object.assign(to, { [mark]: keyOf(from) })

/**
 * Sends what a person fills in once, however often it is pressed: it is marked with a key that stays until it has arrived.
 * Actions may copy it, add to it and leave things out. The mark goes along, and becomes a header of the POST.
 */
export const onceSender = () => {
  let key = randomId()
  return async <Sent extends object, Answer>(sent: Sent, send: (sent: Sent) => Promise<Answer>) => {
    const answer = await send({ ...sent, [mark]: key })
    key = randomId()
    return answer
  }
}
