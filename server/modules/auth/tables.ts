import { boolean, integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { code, day, email, flag, moment, ref, secret, table } from '../../core/columns'
import { outbox } from '../../core/outbox'
import { fileEntries } from '../files/tables'

/** The logins of members, and of customers who use the portal. */
export const users = table(
  'users',
  {
    first_name: text().notNull(),
    last_name: text().notNull().default(''),
    email: email().notNull(),
    phone_number: code(),
    country_code: text().notNull().default('EG'),
    gender: text({ enum: ['male', 'female', 'none'] })
      .notNull()
      .default('none'),
    birthday: day(),
    verified: flag(true),
    active: boolean().notNull().default(true),
    avatar_id: ref((): PgTable => fileEntries, 'set null'),
    password: secret(text()),
    /** The language in which he used the suite last. */
    locale: secret(text({ enum: ['en', 'ar'] })),
  },
  { unique: [['email']] },
)

type UserRow = typeof users.$inferSelect
declare module '../../core/context' {
  interface SessionUser extends UserRow {}
}

export const sessions = table(
  'sessions',
  {
    user_id: ref(() => users, 'cascade').notNull(),
    token_hash: text().notNull(),
    device_token: text(),
    last_used_at: moment().notNull().defaultNow(),
    expires_at: moment().notNull(),
  },
  { unique: [['token_hash']] },
)

/**
 * Secrets that work only once and for a short time: reset links, login codes, transferred sessions, solved captchas.
 */
export const authCodes = table(
  'auth_codes',
  {
    user_id: ref(() => users, 'cascade'),
    purpose: text({ enum: ['password', 'invitation', 'second_factor', 'transfer', 'captcha'] }).notNull(),
    code_hash: text().notNull(),
    /** For login codes: which browser has asked for it. */
    asked_by: text(),
    /** For links to a new password: the mail that brings it. */
    outbox_id: ref(() => outbox, 'cascade'),
    tries: integer().notNull().default(0),
    expires_at: moment().notNull(),
  },
  { indexes: [['code_hash'], ['expires_at']] },
)

/** The network addresses from which a user has logged in, and when he last did. */
export const loginAddresses = table(
  'login_addresses',
  {
    user_id: ref(() => users, 'cascade').notNull(),
    address: text().notNull(),
    last_used_at: moment().notNull().defaultNow(),
  },
  { unique: [['user_id', 'address']] },
)

/** Failed or unfinished attempts: what was tried, and from which network address. */
export const loginAttempts = table(
  'login_attempts',
  { subject: text().notNull(), address: text().notNull() },
  { indexes: [['subject'], ['address'], ['created_at']] },
)
