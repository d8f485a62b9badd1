import { boolean, integer, text } from 'drizzle-orm/pg-core'
import { day, email, flag, moment, ref, secret, table } from '../../core/columns'

/** Login accounts of staff and of customers who use the portal. */
export const users = table(
  'users',
  {
    first_name: text().notNull(),
    last_name: text().notNull().default(''),
    email: email().notNull(),
    phone_number: text(),
    country_code: text().notNull().default('EG'),
    gender: text({ enum: ['male', 'female', 'none'] })
      .notNull()
      .default('none'),
    birthday: day(),
    verified: flag(true),
    active: boolean().notNull().default(true),
    avatar_id: integer(),
    password: secret(text()),
  },
  { unique: [['email']] },
)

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

/** Short-lived secrets sent to a person: reset links, second factors, invitations, handed-over sessions. */
export const authCodes = table(
  'auth_codes',
  {
    user_id: ref(() => users, 'cascade').notNull(),
    purpose: text({ enum: ['password', 'second_factor', 'transfer'] }).notNull(),
    code_hash: text().notNull(),
    tries: integer().notNull().default(0),
    expires_at: moment().notNull(),
  },
  { indexes: [['code_hash']] },
)

/** Failed attempts, counted in their own transactions so that a refused request cannot undo the count. */
export const loginAttempts = table(
  'login_attempts',
  { subject: text().notNull() },
  { indexes: [['subject', 'created_at']] },
)
