/*
 * Declares the tables behind members, their rights, teams, notes and comments. Rows in `members`
 * are the hub: most other tables point to them, and the link tables carry a unique pair, so the
 * same link cannot be stored twice. Links cascade when a member's row is deleted, whereas a note
 * merely loses its author.
 */
import { modelClass } from '@contract/models'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { email, flag, html, json, list, moment, ref, table } from '../../core/columns'
import { users } from '../auth/tables'
import { branches, filters } from '../common/tables'

type Permissions = Record<string, string[]>

export const permissionSets = table('permission_sets', {
  name: text().notNull(),
  apps: list(),
  permissions: json<Permissions>().notNull().default({}),
})

/**
 * A user has at most one row here, because `user_id` is unique. Somebody who was marked in
 * `deleted_at` therefore needs his old row revived, since a second insert would fail.
 */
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

type MemberRow = typeof members.$inferSelect
declare module '../../core/context' {
  // Merging the row type in gives the session's member the columns of this table, so a new column
  // shows up there too.
  interface SessionMember extends MemberRow {}
}

/**
 * `parent_id` points back to this table; without the `PgTable` return type its inference would be
 * circular. Deleting a parent's row turns its children into roots.
 */
export const teams = table('teams', {
  name: text().notNull(),
  view: text({ enum: ['default', 'hr'] })
    .notNull()
    .default('default'),
  parent_id: ref((): PgTable => teams, 'set null'),
  position: integer().notNull().default(0),
})

export type TeamView = (typeof teams.$inferSelect)['view']

export const teamMembers = table(
  'team_members',
  { team_id: ref(() => teams, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['team_id', 'member_id']] },
)

export const memberFilters = table(
  'member_filters',
  { member_id: ref(() => members, 'cascade').notNull(), filter_id: ref(() => filters).notNull() },
  { unique: [['member_id', 'filter_id']] },
)

/** Short announcements for all members or for some. */
export const teamNotes = table('team_notes', {
  title: text().notNull(),
  description: text().notNull(),
  is_private: flag(),
  author_id: ref(() => members, 'set null'),
})

export const teamNoteMembers = table(
  'team_note_members',
  { note_id: ref(() => teamNotes, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['note_id', 'member_id']] },
)

/** Comments of members on records of any kind. */
export const memberComments = table(
  'member_comments',
  {
    commentable_type: text().notNull(),
    commentable_id: integer().notNull(),
    member_id: ref(() => members, 'cascade').notNull(),
    body: html().notNull(),
  },
  { indexes: [['commentable_type', 'commentable_id']] },
)

export const commentTags = table(
  'member_comment_tags',
  { comment_id: ref(() => memberComments, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['comment_id', 'member_id']] },
)
