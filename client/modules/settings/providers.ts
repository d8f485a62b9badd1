/**
 * Describes the outside services for mail, SMS and affiliates as plain data, with nothing here
 * that sends or stores. Each entry names the setting that holds its account and the inputs that
 * make up its form, so a further service is a further entry and needs no new code here. Inputs
 * that several services share are constants defined once and placed in the lists by reference.
 */
interface ProviderField {
  key: string
  /** A text or message key. */
  label: string
  type?: 'password' | 'number' | 'select'
  options?: { value: string; label: string }[]
}

/** An external service. Its account data are stored as one setting. */
export interface Provider {
  /** The setting with the account data. */
  key: string
  /**
   * Either a proper name such as SMTP or a message key such as settings.sms_epush; both occur
   * below.
   */
  title: string
  logo?: string
  /** The name with which the service is chosen as the default one. */
  driver?: string
  fields: ProviderField[]
  /** The first values of the form if no account is stored. */
  initial?: Record<string, unknown>
}

const logos = '/assets/img/modules/common/providers'
/**
 * Entries that use these constants hold the same objects, so writing to one at run time would
 * change the form of each service that has it.
 */
const username: ProviderField = { key: 'username', label: 'shared.username' }
const password: ProviderField = { key: 'password', label: 'shared.password', type: 'password' }
const apiKey: ProviderField = { key: 'api_key', label: 'shared.api_key', type: 'password' }

/**
 * settings.test.ts opens these entries by position and types into the first input of the first
 * one, so SMTP and its host field have to stay in front.
 */
export const mailProviders: Provider[] = [
  {
    key: 'mail_smtp_integration',
    title: 'SMTP',
    driver: 'smtp',
    initial: { encryption: 'tls' },
    fields: [
      { key: 'host', label: 'Host' },
      { key: 'port', label: 'Port' },
      {
        key: 'encryption',
        label: 'Encryption',
        type: 'select',
        options: [
          { value: 'tls', label: 'TLS' },
          { value: 'ssl', label: 'SSL' },
        ],
      },
      { key: 'username', label: 'Username' },
      { key: 'password', label: 'Password', type: 'password' },
    ],
  },
  {
    key: 'mail_ses_integration',
    title: 'Amazon SES',
    driver: 'ses',
    fields: [
      { key: 'key', label: 'API Key' },
      { key: 'secret', label: 'Secret Key', type: 'password' },
      { key: 'region', label: 'Region' },
    ],
  },
  {
    key: 'mail_mailgun_integration',
    title: 'Mailgun',
    driver: 'mailgun',
    fields: [
      { key: 'domain', label: 'Domain' },
      { key: 'secret', label: 'Secret Key', type: 'password' },
      { key: 'endpoint', label: 'Endpoint' },
    ],
  },
  {
    key: 'mail_postmark_integration',
    title: 'Postmark',
    driver: 'postmark',
    fields: [{ key: 'token', label: 'Token', type: 'password' }],
  },
]

/**
 * The sender has the same label in both entries but different keys, sender_id and sender, so it
 * can't become a shared constant like username.
 */
export const smsProviders: Provider[] = [
  {
    key: 'epush_integration',
    title: 'settings.sms_epush',
    logo: `${logos}/e-pusheg.png`,
    driver: 'epush',
    fields: [{ key: 'sender_id', label: 'settings.sender_id' }, username, password, apiKey],
  },
  {
    key: 'smb_integration',
    title: 'settings.sms_smb',
    logo: `${logos}/sms-smb.png`,
    driver: 'smb',
    fields: [{ key: 'sender', label: 'settings.sender_id' }, username, password],
  },
]

/**
 * A single entry instead of a list, and without a driver, as there is no other one to choose
 * between.
 */
export const affiliateProvider: Provider = {
  key: 'qv_affiliate_integration',
  title: 'shared.qv_affiliate',
  logo: `${logos}/qv_affiliate.png`,
  fields: [apiKey, { key: 'lead_points', label: 'settings.affiliate_lead_points', type: 'number' }],
}
