import { modelClass } from '@contract/models'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { email, flag, json, list, moment, ref, table } from '../../core/columns'
import { users } from '../auth/tables'
import { branches, filters } from '../common/tables'

type Permissions = Record<string, string[]>

export const permissionSets = table('permission_sets', {
  name: text().notNull(),
  apps: list(),
  permissions: json<Permissions>().notNull().default({}),
})

export const members = table(
  'members',
  {
    user_id: ref(() => users).notNull(),
    title: text(),
    is_owner: flag(),
    apps: list(),
    permissions: json<Permissions>().notNull().default({}),
    permission_set_id: ref(() => permissionSets, 'set null'),
    branch_id: ref(() => branches, 'set null'),
    invite_email: email(),
    accepted_invite_at: moment(),
    activated: flag(true),
    last_activity: moment(),
    deleted_at: moment(),
  },
  { model: modelClass.member, unique: [['user_id']] },
)

export const teams = table('teams', {
  name: text().notNull(),
  view: text({ enum: ['default', 'hr'] })
    .notNull()
    .default('default'),
  parent_id: ref((): PgTable => teams, 'set null'),
  position: integer().notNull().default(0),
})

export const teamMembers = table(
  'team_members',
  { team_id: ref(() => teams, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['team_id', 'member_id']] },
)

export const memberFilters = table(
  'member_filters',
  { member_id: ref(() => members, 'cascade').notNull(), filter_id: ref(() => filters, 'cascade').notNull() },
  { unique: [['member_id', 'filter_id']] },
)
