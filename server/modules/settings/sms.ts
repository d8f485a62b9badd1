/*
 * Builds a function that sends one text message through the tenant's provider, or returns nothing
 * when the driver is unknown or has no user name.
 */
import { hand, Refused, type FindCarrier } from '../../core/carrier'
import { serverSettings } from '../../settings'
import { providerSettings } from './mail-providers'
import { settingValue } from './values'

const addresses = { epush: 'SMS_EPUSH_URL', smb: 'SMS_SMB_URL' } as const

export const smsCarrier: FindCarrier = async scope => {
  const driver = (await settingValue(scope, 'third_party', 'sms_driver')) as keyof typeof addresses
  if (!Object.hasOwn(addresses, driver)) return
  const given = providerSettings(await settingValue(scope, 'third_party', `${driver}_integration`))
  if (!given.username) return
  return ({ to, body }) => {
    const url = serverSettings[addresses[driver]]
    // An empty address is noticed when sending, not when the carrier is chosen.
    if (!url) throw new Refused(`The server's setting ${addresses[driver]} is empty`)
    return hand(url, { ...(given as Record<string, string>), to, message: body })
  }
}
