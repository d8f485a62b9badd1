import { text } from 'drizzle-orm/pg-core'
import { anyValue, ref, secret, table } from '../../core/columns'
import { members } from '../team/tables'

/** Settings that the tenant has changed. All others have the default value from their definition. */
export const settings = table(
  'settings',
  { group: text().notNull(), key: text().notNull(), value: anyValue() },
  { unique: [['group', 'key']] },
)

export const thirdPartyTokens = table(
  'third_party_tokens',
  { name: text().notNull(), token: secret(text()).notNull() },
  { unique: [['name']] },
)

/** Who may log in from a network address. An address without entries is open to all members. */
export const secureAccessWhitelists = table('secure_access_whitelists', {
  address: text().notNull(),
  member_id: ref(() => members, 'cascade').notNull(),
})
