import { modelClass } from '@contract/models'
import { integer, numeric, text } from 'drizzle-orm/pg-core'
import { ofBranch } from '../../core/branch-numbers'
import { code, flag, json, localText, moment, money, numericRate, ref, table } from '../../core/columns'
import type { PgTable } from 'drizzle-orm/pg-core'
import { branches } from '../common/tables'
import { members } from '../team/tables'
import type { Role } from './roles'
import type { JournalKind } from './titles'

export const accounts = table(
  'accounts',
  {
    code: text().notNull(),
    name: localText().notNull(),
    is_debtor: flag(),
    /**
     * An account that can have lines, because no account is below it. All others are main accounts, which only contain
     * accounts.
     */
    is_branch: flag(true),
    parent_id: ref((): PgTable => accounts),
    /** Empty for accounts that all branches use. */
    branch_id: ref(() => branches),
    system_account: flag(),
    /** The name by which the code finds an account of the standard chart. */
    role: text().$type<Role>(),
    /** The wallet, customer or supplier to whom the account belongs. */
    targetable_type: text(),
    targetable_id: integer(),
    /** Distinguishes the accounts of an owner who has several. */
    purpose: text().notNull().default(''),
    /** The currency of its owner. Empty means the company's. */
    currency: text(),
  },
  { unique: [['code'], ['role'], ['targetable_type', 'targetable_id', 'purpose']] },
)

export const costCenters = table(
  'cost_centers',
  {
    code: text().notNull(),
    name: text().notNull(),
    is_primary: flag(),
    parent_id: ref((): PgTable => costCenters),
  },
  { unique: [['code']] },
)

export const journals = table(
  'journals',
  {
    code: text().notNull(),
    date: moment().notNull(),
    branch_id: ref(() => branches).notNull(),
    member_id: ref(() => members, 'set null'),
    currency: text().notNull(),
    currency_rate: numericRate().notNull().default(1),
    notes: text(),
    /** The record for which an automatic journal was made. Manual journals have none of these four. */
    source_type: text(),
    source_id: integer(),
    kind: text().$type<JournalKind>(),
    title: json<{ id: number | string; name?: string }>(),
  },
  { unique: [['code'], ['source_type', 'source_id', 'kind']], indexes: [['date']] },
)

/** Checked after every statement. So all lines of a journal must be written or deleted by one statement. */
const balanced = [
  `create or replace function refuse_unsound_journals() returns trigger language plpgsql as $$ begin
    if exists (
      select from (select distinct tenant_id, journal_id from changed) touched, lateral (
        select sum(currency_debit - currency_credit) as rest from journal_lines line
        where line.tenant_id = touched.tenant_id and line.journal_id = touched.journal_id
      ) journal where rest <> 0
    ) then raise check_violation using message = 'a journal does not balance'; end if;
    if tg_op <> 'DELETE' and exists (
      select from changed
      where not (select is_branch from accounts where tenant_id = changed.tenant_id and id = changed.account_id)
    ) then raise check_violation using message = 'a main account takes no lines'; end if;
    return null;
  end $$`,
  ...['insert new', 'update new', 'update old', 'delete old'].map(occasion => {
    const [change, rows] = occasion.split(' ')
    return `create or replace trigger sound_after_${change}_${rows} after ${change} on journal_lines
      referencing ${rows} table as changed for each statement execute function refuse_unsound_journals()`
  }),
]

export const journalLines = table(
  'journal_lines',
  {
    journal_id: ref(() => journals, 'cascade').notNull(),
    order: integer().notNull(),
    account_id: ref(() => accounts).notNull(),
    /** Date and branch are copied from the journal, so that statements need to read only this table. */
    date: moment().notNull(),
    branch_id: integer().notNull(),
    notes: text(),
    /** In the line's own currency. */
    debit: money().notNull(),
    credit: money().notNull(),
    currency_code: text().notNull(),
    currency_rate: numericRate().notNull(),
    /** In the company's currency. */
    currency_debit: money().notNull(),
    currency_credit: money().notNull(),
    /** What it counts in the account's currency, with debit above zero, if the line has another one. */
    account_amount: money(),
    /** Money that names no document. It relieves the account of what is owed there on average. */
    on_account: flag(),
    multi_centers: flag(),
  },
  {
    // With all that statements add up, so that they need not look at the lines themselves.
    indexes: [['account_id', 'date', 'id', 'branch_id', 'currency_debit', 'currency_credit']],
    rules: balanced,
  },
)

export const costShares = table('cost_shares', {
  line_id: ref(() => journalLines, 'cascade').notNull(),
  center_id: ref(() => costCenters).notNull(),
  percentage: numeric({ precision: 13, scale: 10, mode: 'number' }).notNull(),
  /** In the line's currency and in the company's. Both count for the side, debit or credit, on which the line is. */
  amount: money().notNull(),
  base_amount: money().notNull(),
})

const wallet = () => ({
  name: text().notNull(),
  currency: text().notNull(),
  opening_balance: money().notNull().default(0),
})

export const treasuries = table(
  'treasuries',
  { ...ofBranch(), ...wallet(), active: flag(true), opening_balance_date: moment() },
  { model: modelClass.treasury },
)

export const treasuryMembers = table(
  'treasury_members',
  { treasury_id: ref(() => treasuries, 'cascade').notNull(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['treasury_id', 'member_id']] },
)

export const bankAccounts = table(
  'bank_accounts',
  {
    ...wallet(),
    branch_name: text().notNull(),
    /** The account number at the bank. */
    account_id: code().notNull(),
    iban_code: code().notNull(),
    swift_code: code().notNull(),
  },
  { model: modelClass.bankAccount },
)
