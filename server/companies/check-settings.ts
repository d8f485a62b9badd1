import { createPrivateKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { ServiceAccount } from '../core/push'
import { CannotStart } from '../core/start'
import type { ServerSettings } from '../settings'
import { faultOfEmail, faultOfSubdomain } from './add'

/** Reads the key file for push messages. */
export const readPushAccount = (file: string): ServiceAccount => {
  try {
    const account = JSON.parse(readFileSync(file, 'utf8'))
    createPrivateKey(account.private_key)
    if (!account.project_id || !account.client_email || !URL.canParse(account.token_uri)) throw new Error('incomplete')
    return account
  } catch (error) {
    const { message } = error as Error
    throw new CannotStart(
      `PUSH_ACCOUNT must name the key file of a service account, as it was downloaded (${message}).`,
    )
  }
}

/** Refuses settings that would only fail once people use what they are for. The database's address is checked on its way. */
export const checkSettings = (settings: ServerSettings) => {
  for (const [name, value] of Object.entries(settings))
    if (name.endsWith('_URL') && name !== 'DATABASE_URL' && value && !URL.canParse(value))
      throw new CannotStart(`${name} must be a whole address, such as https://suite.example.`)
  const fault = faultOfSubdomain(settings.DEMO_SUBDOMAIN) ?? faultOfEmail(settings.OWNER_EMAIL)
  if (fault) throw new CannotStart(`${fault} Correct DEMO_SUBDOMAIN or OWNER_EMAIL.`)
}
