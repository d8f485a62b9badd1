import { createSign } from 'node:crypto'

export interface PushMessage {
  title: string
  body: string
  data: Record<string, string>
}

/** Sends a message to one device. Resolves false if this token no longer reaches it. */
type PushDriver = (deviceToken: string, message: PushMessage) => Promise<boolean>

/** How push messages are sent. If `send` is not set, none are. */
export const push: { send?: PushDriver } = {}

/** The key file of a service account, as downloaded from the push project's console. */
export interface ServiceAccount {
  project_id: string
  client_email: string
  private_key: string
  token_uri: string
}

const encoded = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')

const read = async (answer: Response) => {
  if (answer.ok) return answer.json() as Promise<any>
  throw new Error(`${new URL(answer.url).host} answers ${answer.status}: ${(await answer.text()).slice(0, 300)}`)
}

/** Firebase Cloud Messaging, for phones and browsers. */
export const firebaseDriver = (account: ServiceAccount): PushDriver => {
  const { project_id, client_email, private_key, token_uri } = account
  let access = { token: '', until: 0 }

  const accessToken = async () => {
    if (access.until > Date.now()) return access.token
    const iat = Math.floor(Date.now() / 1000)
    const scope = 'https://www.googleapis.com/auth/firebase.messaging'
    const claims = { iss: client_email, scope, aud: token_uri, iat, exp: iat + 3600 }
    const text = `${encoded({ alg: 'RS256', typ: 'JWT' })}.${encoded(claims)}`
    const signature = createSign('RSA-SHA256').update(text).sign(private_key, 'base64url')
    const body = new URLSearchParams({
      grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
      assertion: `${text}.${signature}`,
    })
    const given = await read(await fetch(token_uri, { method: 'POST', body, signal: AbortSignal.timeout(15_000) }))
    access = { token: given.access_token, until: Date.now() + (given.expires_in - 60) * 1000 }
    return access.token
  }

  return async (token, { title, body, data }) => {
    const answer = await fetch(`https://fcm.googleapis.com/v1/projects/${project_id}/messages:send`, {
      method: 'POST',
      headers: { authorization: `Bearer ${await accessToken()}`, 'content-type': 'application/json' },
      body: JSON.stringify({ message: { token, notification: { title, body }, data } }),
      signal: AbortSignal.timeout(15_000),
    })
    if (answer.status === 404) return false
    await read(answer)
    return true
  }
}
