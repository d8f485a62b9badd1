/*
 * Checks who may call which endpoint, first by single rules and then over the whole list of
 * `endpoints`. Contexts made by `caller` stand for kinds of callers, and `refusalOf` decides for
 * each without any request being sent. What a kind of caller can reach is compared with a list
 * written out here, in both directions, so that an endpoint cannot become open, or stop being
 * open, without a change to this file. The last tests turn to the rights themselves: that reports
 * name one, that the server asks for them, and that a company is able to give them.
 */
import { appOfPath, appPermissionKeys, appRegistry, type AppEntry } from '@contract/apps'
import { expect, test } from 'vitest'
import { endpoints } from '../modules'
import type { Context } from './context'
import { refusalOf, type Access } from './endpoint'

/**
 * Without further fields this is a caller of a company that has the apps crm and lms. `given` is
 * spread last, so it can replace the company or the rights. The cast lets a context consist of
 * just these few fields.
 */
const caller = (given: object) =>
  ({
    tenant: { apps: ['crm', 'lms'] },
    // One matching key among those asked for is enough, so several keys are alternatives.
    can: (...keys: string[]) => keys.includes('lms_view_groups'),
    ...given,
  }) as Context
const visitor = caller({ can: () => false })
/**
 * A customer is also a user, which is why he passes `for: 'user'` where the visitor gets 401.
 */
const customer = caller({ user: {}, customer: {}, can: () => false })
/**
 * His apps and those of the company overlap in lms alone: pos is his but no longer the company's,
 * and crm is the company's but not his. He keeps the default `can`, and so has the right
 * `lms_view_groups`.
 */
const member = caller({ user: {}, member: { apps: ['lms', 'pos'] } })

// Each row gives a title, the caller, what the endpoint demands and the status of the refusal. A
// row without a status expects that the call is allowed.
test.each<[string, Context, Access & { path?: string }, number?]>([
  ['a visitor what is for anyone', visitor, { for: 'anyone' }],
  ['a visitor no app that the company lacks', visitor, { for: 'anyone', path: 'modules/pos/carts' }, 404],
  ['a visitor nothing else', visitor, { for: 'user' }, 401],
  ['a customer what is for users', customer, { for: 'user' }],
  ['a customer what belongs to an app of the company', customer, { for: 'user', app: 'crm' }],
  ['a customer no app that the company lacks', customer, { for: 'user', app: 'pos' }, 403],
  ['a customer nothing that needs a right', customer, { for: 'user', can: 'lms_view_groups' }, 403],
  ['a customer nothing that is for members', customer, { app: 'crm' }, 403],
  ['a customer what is for customers', customer, { for: 'customer' }],
  ['a member nothing that is for customers', member, { for: 'customer' }, 403],
  ['a member nothing of an app that he lacks', member, { path: 'modules/crm/calls' }, 403],
  ['a member what is common to all', member, { path: 'modules/common/resources/areas' }],
  ['a member an own app with the right', member, { app: ['crm', 'lms'], can: 'lms_view_groups' }],
  ['a member no other app of the company', member, { for: 'user', app: 'crm' }, 403],
  ['a member no app that the company has given up', member, { app: 'pos' }, 403],
  ['a member nothing without the right', member, { app: 'lms', can: 'admin' }, 403],
  ['a member nothing that is for the owner', member, { for: 'owner' }, 403],
])('allows %s', (_, context, access, status) => {
  // The path lies in lms unless the row brings its own, as `access` is spread after it. So a row
  // that names neither `path` nor `app` is about an endpoint of lms. When nothing is refused the
  // status is undefined, which equals the one left out in the row.
  expect(refusalOf(context, { path: 'modules/lms/groups', ...access })?.status).toBe(status)
})

/** What a caller without rights can reach, by the fixed part of each path. */
const reached = (context: Context, among = endpoints) => {
  // Keyed by path, so that endpoints which differ in method or in the part after the id end up in
  // one line.
  const methods = new Map<string, Set<string>>()
  for (const endpoint of among) {
    if (refusalOf(context, endpoint)) continue
    // Cuts the path at its first parameter: `modules/crm/calls/{id}` and `modules/crm/calls` both
    // count as `modules/crm/calls`. Central endpoints get a prefix, since they could otherwise
    // share a line with one of a company.
    const path = `${endpoint.central ? 'central/' : ''}${endpoint.path}`.replace(/\/\{.*/, '')
    // `add` returns the set itself, so a new set and a known one are stored in the same way, and a
    // repeated method leaves no second entry.
    methods.set(path, (methods.get(path) ?? new Set()).add(endpoint.method))
  }
  // Methods and lines are both sorted, so the result does not depend on the order in which
  // endpoints are registered.
  return [...methods].map(([path, found]) => `${path} ${[...found].sort().join(' ')}`).sort()
}

/**
 * Splits "modules/settings GET POST" into "GET modules/settings" and "POST modules/settings", so
 * that a failure names the single method that is new or gone.
 */
const each = (lines: string[]) =>
  lines.flatMap(line => {
    const [path, ...methods] = line.split(' ')
    return methods.map(method => `${method} ${path}`)
  })

/** The `advice` says what to do about an endpoint that is not listed here. */
const expectListed = (found: string[], advice: string, listed: string[]) => {
  const [open, known] = [each(found), each(listed)]
  // What is open but not listed comes first, with the advice as its message. If this fails, the
  // check for outdated entries below is not reached.
  expect(
    open.filter(endpoint => !known.includes(endpoint)),
    advice,
  ).toEqual([])
  expect(
    known.filter(endpoint => !open.includes(endpoint)),
    'These are no longer open. Take them out of the list in this test',
  ).toEqual([])
}

/**
 * A program with an API key: it has a member but no user. It keeps the default `can`, so it is not
 * for want of rights that it gets no further than a visitor.
 */
const program = caller({ api_client: { id: 1 }, member: { apps: [] } })
/**
 * The least that a member can be: he has no app and no right, and his company has nothing but
 * `common`.
 */
const newcomer = caller({ tenant: { apps: ['common'] }, user: {}, member: { apps: [] }, can: () => false })

test('whoever has no app and no right reaches only what is meant for everybody of his kind', () => {
  // Compares whole lines, methods included. A path that gains a method for the later caller is
  // therefore listed again with all its methods, as `modules/settings` is with GET for customers
  // and with GET POST for members.
  const beyond = (context: Context, former: Context) => reached(context).filter(line => !reached(former).includes(line))

  // A key by itself opens nothing more than what anybody can call.
  expect(reached(program)).toEqual(reached(visitor))
  const meant = 'If that is meant, add them to the list in this test'
  expectListed(reached(visitor), `Anybody can call these, without a login. ${meant}`, [
    'auth/captcha POST',
    'auth/login POST',
    'auth/login2fa POST',
    'auth/logout POST',
    'auth/password-reset POST',
    'auth/password-restore POST',
    'central/files GET',
    'central/files/exports GET',
    'central/resources/currencies GET',
    'central/resources/geo/children GET',
    'central/resources/geo/countries GET',
    'central/resources/industries GET',
    'central/resources/invoices/templates GET',
    'central/resources/static-pages GET',
    'central/tenants GET',
    'central/third-party/google GET POST',
    'client-logs POST',
    'modules/common/fm/entries/public POST',
    'modules/common/fm/view GET',
    'modules/common/resources/customers/meetings GET POST',
    'modules/common/resources/customers/meetings/check-meeting-date POST',
    'modules/common/resources/customers/meetings/date-meetings GET',
  ])
  // Holds just what comes on top of the visitor's list. An endpoint that is opened to visitors has
  // to move from here to the list above.
  expectListed(beyond(customer, visitor), `Every customer with a login can call these. ${meant}`, [
    'account/avatar POST',
    'account/customer POST',
    'account/password POST',
    'auth/user GET',
    'broadcasting/auth POST',
    'modules/ciu/customers/meetings GET POST',
    'modules/common/resources/customers/fields GET',
    'modules/common/resources/notifications GET PUT',
    'modules/lms/customers/attendance GET POST PUT',
    'modules/lms/customers/groups GET',
    'modules/lms/customers/inquiries DELETE GET POST PUT',
    'modules/lms/customers/sessions GET',
    'modules/lms/customers/sessions/articles GET',
    'modules/lms/customers/surveys GET PUT',
    'modules/settings GET',
  ])
  // The same step once more, now from customer to member. Being compared with the customer alone,
  // a line here may name an endpoint that visitors reach too, if its methods differ for them.
  expectListed(
    beyond(newcomer, customer),
    `Every member can call these, whatever apps he has: their address begins with the key of no app, or they name another \`app\`. ${meant}`,
    [
      'modules/ciu/customers/meetings GET',
      'modules/common/activities/tracks POST',
      'modules/common/cash/expenses GET',
      'modules/common/core/approval/cycles GET',
      'modules/common/core/transaction-chains GET',
      'modules/common/customers GET',
      'modules/common/customers/categories GET',
      'modules/common/customers/meetings GET',
      'modules/common/fm/entries DELETE GET POST',
      'modules/common/fm/entries/files PUT',
      'modules/common/fm/entries/folders POST PUT',
      'modules/common/printable-templates GET POST PUT',
      'modules/common/resources/approvals PUT',
      'modules/common/resources/areas GET',
      'modules/common/resources/branches GET',
      'modules/common/resources/currency-exchange-rates GET',
      'modules/common/resources/customers GET',
      'modules/common/resources/customers/kinds GET',
      'modules/common/resources/customers/phone_number GET',
      'modules/common/resources/customers/statuses GET',
      'modules/common/resources/filters GET',
      'modules/common/resources/filters/filterable GET',
      'modules/common/resources/item-categories GET',
      'modules/common/resources/items GET',
      'modules/common/resources/items/bulk GET',
      'modules/common/resources/items/export GET',
      'modules/common/resources/named-records DELETE GET POST',
      'modules/common/resources/sales-orders GET PUT',
      'modules/common/resources/shipping-companies GET',
      'modules/common/resources/statements/customer-account GET',
      'modules/common/resources/statements/customer-kind-details GET',
      'modules/common/resources/statements/customer-kinds GET',
      'modules/common/resources/suppliers GET POST PUT',
      'modules/common/resources/suppliers/import POST',
      'modules/common/resources/tags GET',
      'modules/common/resources/timers GET',
      'modules/common/resources/timers/start POST',
      'modules/common/resources/timers/stop POST',
      'modules/common/sales/offers GET',
      'modules/common/sales/offers/groups GET',
      'modules/common/sales/offers/item-offers GET',
      'modules/common/sales/scheduled-payments DELETE GET POST PUT',
      'modules/common/sales/scheduled-payments/bulk POST',
      'modules/common/sales/scheduled-payments/multi POST',
      'modules/common/sms/messages GET',
      'modules/crm/contracts GET',
      'modules/crm/customer-quotations GET',
      'modules/crm/member-location-records POST',
      'modules/pms/requests GET',
      'modules/prod/requests POST',
      'modules/real-estates/items GET',
      'modules/real-estates/items/fields GET',
      'modules/real-estates/projects GET',
      'modules/settings GET POST',
      'modules/settings/third-party/tokens GET',
      'modules/team/comments DELETE GET POST',
      'modules/team/members GET',
      'modules/team/members/appointments GET',
      'modules/team/members/appointments/check-date POST',
      'modules/team/members/settings/appointment-availabilities GET POST',
      'modules/team/members/whatsapp-channel GET',
      'modules/team/members/whatsapp-channel/chats GET',
      'modules/team/members/whatsapp-channel/connect POST',
      'modules/team/members/whatsapp-channel/init POST',
      'modules/team/members/whatsapp-channel/message POST',
      'modules/team/members/whatsapp-channel/reset POST',
      'modules/team/notes DELETE GET POST PUT',
      'modules/team/teams GET',
      'modules/team/teams/member GET',
      'modules/wsm/warehouses GET',
    ],
  )
})

/**
 * Shown when an endpoint that changes something turns up outside the list below.
 */
const withoutRight =
  'Everybody with the app can call these, without any right. Name the right that each needs: `rights: { delete: … }` of ' +
  'its resource, or `can` of the endpoint. If none is needed, add them to the list in this test'

/**
 * What a member with every app but no right can change: the documents that are the work of an app, and records whose own
 * rule says who may change them. Any other endpoint that changes something needs `can` or `carriers`. What belongs to a
 * member needs a right only where it is deleted.
 */
test('whoever has only apps changes what is his own, and nothing that all share', () => {
  const apps = Object.values<AppEntry>(appRegistry).map(({ key }) => key)
  // Company and member have all apps of the registry, so a missing app cannot be the reason for a
  // refusal, and what stays closed is closed for another reason, such as a missing right.
  const worker = caller({ tenant: { apps }, user: {}, member: { apps }, can: () => false })
  // Drops GET from the methods at the end of a line: "x DELETE GET POST" becomes "x DELETE POST".
  // From "x GET" just "x" is left, which has no space and is filtered out below.
  const changing = (line: string) => line.replace(/( \w+)+$/, methods => methods.replace(/ GET\b/, ''))
  // Endpoints marked `ofMember` take part with DELETE alone. The newcomer's lines are taken away
  // while GET is still in them. So `modules/crm/member-location-records` appears in both lists:
  // the newcomer reaches its POST, and the worker reaches GET as well, which makes his line a
  // different one.
  const changed = reached(
    worker,
    endpoints.filter(({ method, ofMember }) => !ofMember || method === 'DELETE'),
  )
    .filter(line => !reached(newcomer).includes(line))
    .map(changing)
    .filter(line => line.includes(' '))
  // An entry here says that the app alone is enough for these methods. Before adding one, make
  // sure that the endpoint's own rule decides whose records may be changed.
  expectListed(changed, withoutRight, [
    'modules/common/cash/receipts DELETE POST PUT',
    'modules/common/meetings DELETE POST',
    'modules/common/resources/customers POST',
    'modules/common/resources/customers/bulk-mail POST',
    'modules/common/resources/customers/bulk-mail/filter POST',
    'modules/common/resources/item-categories DELETE POST PUT',
    'modules/common/resources/items DELETE POST PUT',
    'modules/common/resources/items/catalogue-views POST',
    'modules/common/resources/items/import POST',
    'modules/common/sms/customers/bulk-sms POST',
    'modules/common/sms/customers/bulk-sms/filter POST',
    'modules/crm/action-plans DELETE PUT',
    'modules/crm/action-plans/slots POST',
    'modules/crm/call-logs POST',
    'modules/crm/calls POST PUT',
    'modules/crm/complaints DELETE POST PUT',
    'modules/crm/contracts POST PUT',
    'modules/crm/contracts/templates POST PUT',
    'modules/crm/customer-quotations POST PUT',
    'modules/crm/leads/import POST',
    'modules/crm/meetings/rooms POST',
    'modules/crm/member-location-records POST',
    'modules/crm/projects/import POST',
    'modules/ga/accounts/generate POST',
    'modules/ga/journals DELETE POST PUT',
    'modules/general-finances/payments POST',
    'modules/hd/users/tickets POST',
    'modules/hms/hotels DELETE POST PUT',
    'modules/hms/reservations DELETE POST PUT',
    'modules/human-resources/absences POST',
    'modules/human-resources/attendance-orders POST',
    'modules/human-resources/attendances/check-in POST',
    'modules/human-resources/attendances/check-out POST',
    'modules/human-resources/jobs POST',
    'modules/human-resources/loan-orders POST',
    'modules/human-resources/ratings/ratings POST',
    'modules/invoices/invoices DELETE POST PUT',
    'modules/invoices/invoices/email/send POST',
    'modules/invoices/invoices/eta/serialize POST',
    'modules/invoices/invoices/eta/submit POST',
    'modules/invoices/invoices/pdf POST',
    'modules/lms/customers/inquiries POST',
    'modules/prod/orders POST',
    'modules/sfs/public/forms POST',
    'modules/tm/tasks DELETE POST PUT',
    'modules/wsm/requests DELETE POST PUT',
    'modules/wsm/transactions DELETE POST PUT',
  ])
})

test('every report asks for a right', () => {
  // `can` may be one key or a list; an empty list counts as no right. The pattern wants something
  // after `/reports/`, so a path that merely ends in "reports" is not looked at.
  const open = endpoints.filter(({ path, can = [] }) => /\/reports\//.test(path) && !can.length)
  expect(
    open.map(({ path }) => path),
    'Everybody with the app can read these. Name a right: `can`',
  ).toEqual([])
})

/** Rights that companies can give, but that nothing depends on. */
const unasked = [
  'gf_modify_categories',
  'opsi_view_reports',
  'pos_create_orders',
  'social_media_modify_resources',
  'team_view_teams',
  'tm_view_resources',
  'tm_view_task_groups',
]

test('every right of an app is asked for by the server', () => {
  // Reads the code as plain text, without running it. `contract/apps.ts` is left out because it
  // declares the keys, and would make each of them look asked for. The tests are left out for a
  // like reason: the names in `unasked` stand in this very file.
  const sources = import.meta.glob<string>(
    ['../**/*.ts', '../../contract/*.ts', '!../**/{*.test,seed,bench}.ts', '!../testing/**', '!../../contract/apps.ts'],
    { query: '?raw', import: 'default', eager: true },
  )
  const code = Object.values(sources).join('\n')
  // Some keys are put together from a template. Each placeholder becomes `\w+`, so a text such as
  // `crm_view_${name}` would yield the pattern `^crm_view_\w+$` and cover all keys of that form.
  // Templates that begin with a placeholder are not taken, as they would match nearly anything.
  const built = [...code.matchAll(/`([a-z]\w*\$\{[^`]+)`/g)].map(
    ([, text]) => new RegExp(`^${text.replace(/\$\{[^}]*\}/g, '\\w+')}$`),
  )
  // A key counts as asked for if it stands in single quotes somewhere in the code or fits one of
  // the patterns. Keys that end in `_view_others_reports` are not examined here.
  const forgotten = Object.values<AppEntry>(appRegistry)
    .flatMap(appPermissionKeys)
    .filter(key => !key.endsWith('_view_others_reports') && !code.includes(`'${key}'`))
    .filter(key => !built.some(pattern => pattern.test(key)))
  // Whatever is left must be named in `unasked`, so a new right that nothing checks makes this
  // fail.
  expect(
    forgotten.filter(key => !unasked.includes(key)),
    'No code of the server asks for these rights, so nothing is closed to who lacks them. Name them in `rights` or `can`',
  ).toEqual([])
})

test('a company with just the app of an endpoint can give the right that it asks for', () => {
  const given = Object.values<AppEntry>(appRegistry)
  // An endpoint without its own `app` belongs to the one that its path names. Those that ask for
  // no right pass at once, since their `can` is empty.
  const closed = endpoints.filter(({ path, app = appOfPath(path), can = [] }) => {
    // Gathers the rights that such a company could hand out: those of `common` and of the
    // endpoint's app, or of all its apps if it names several.
    const keys = given.filter(({ key }) => ['common', app].flat().includes(key)).flatMap(appPermissionKeys)
    // One of the alternatives is enough. If none can be given, nobody in such a company could be
    // granted the right, and the endpoint would stay closed to its members.
    return can.length && ![can].flat().some(key => keys.includes(key))
  })
  expect(closed.map(({ method, path }) => `${method} ${path}`)).toEqual([])
})
