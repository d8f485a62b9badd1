import { randomId } from './helpers/random'

const mark = Symbol('key')

export const keyOf = (sent: unknown): string | undefined => (sent as { [mark]?: string } | undefined)?.[mark]

/**
 * What is sent once, however often that is tried. Actions may copy it, add to it and leave things out: its key goes along,
 * and becomes a header of the POST.
 */
export const withKey = <Sent extends object>(sent: Sent, key = randomId()): Sent =>
  sent instanceof Blob || sent instanceof FormData ? Object.assign(sent, { [mark]: key }) : { ...sent, [mark]: key }

/** Sends what a person fills in, under a key that stays until it has arrived. Another record begins with a new sender. */
export const onceSender = () => {
  let key = randomId()
  return async <Sent extends object, Answer>(sent: Sent, send: (sent: Sent) => Promise<Answer>) => {
    const answer = await send(withKey(sent, key))
    key = randomId()
    return answer
  }
}
