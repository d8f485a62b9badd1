import { randomId } from './helpers/random'

const mark = Symbol('key')

export const keyOf = (sent: unknown): string | undefined => (sent as { [mark]?: string } | undefined)?.[mark]

/**
 * Marks data that must be stored only once, even if they are sent several times. The key stays with copies of the data,
 * and becomes a header of the POST request.
 */
export const withKey = <Sent extends object>(sent: Sent, key = randomId()): Sent =>
  sent instanceof Blob || sent instanceof FormData ? Object.assign(sent, { [mark]: key }) : { ...sent, [mark]: key }

/**
 * Sends what somebody has filled in with a key that stays the same until it was received. Use a new sender for another
 * record.
 */
export const onceSender = () => {
  let key = randomId()
  return async <Sent extends object, Answer>(sent: Sent, send: (sent: Sent) => Promise<Answer>) => {
    const answer = await send(withKey(sent, key))
    key = randomId()
    return answer
  }
}
