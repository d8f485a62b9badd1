/*
 * Runs the check of access against three kinds of caller: a visitor without a user, a customer and
 * a member. Each row of the table gives a caller, what an endpoint asks for and the status of the
 * expected refusal; a row without a status must pass.
 */
import { expect, test } from 'vitest'
import { authorize } from './app'
import type { Context } from './context'
import type { Access } from './endpoint'

/**
 * What is given is spread last, so the visitor and the customer replace `can` and have no right at
 * all.
 */
const caller = (given: object) =>
  ({
    tenant: { apps: ['crm', 'lms'] },
    can: (...keys: string[]) => keys.includes('lms_view_groups'),
    ...given,
  }) as Context
const visitor = caller({ can: () => false })
const customer = caller({ user: {}, customer: {}, can: () => false })
/**
 * Of his two apps the company has only lms: crm is refused because he lacks it, pos because the
 * company does.
 */
const member = caller({ user: {}, member: { apps: ['lms', 'pos'] } })

test.each<[string, Context, Access, number?]>([
  ['a visitor what is for anyone', visitor, { for: 'anyone' }],
  ['a visitor nothing else', visitor, { for: 'user' }, 401],
  ['a customer what is for users', customer, { for: 'user' }],
  ['a customer what belongs to an app of the company', customer, { for: 'user', app: 'crm' }],
  ['a customer no app that the company lacks', customer, { for: 'user', app: 'pos' }, 403],
  ['a customer nothing that needs a right', customer, { for: 'user', can: 'lms_view_groups' }, 403],
  ['a customer nothing that is for members', customer, { app: 'crm' }, 403],
  ['a member an own app with the right', member, { app: ['crm', 'lms'], can: 'lms_view_groups' }],
  ['a member no other app of the company', member, { for: 'user', app: 'crm' }, 403],
  ['a member no app that the company has given up', member, { app: 'pos' }, 403],
  ['a member nothing without the right', member, { app: 'lms', can: 'admin' }, 403],
  ['a member nothing that is for the owner', member, { for: 'owner' }, 403],
])('allows %s', (_, context, access, status) => {
  const attempt = () => authorize(context, { path: 'modules/lms/groups', ...access })
  if (status) expect(attempt).toThrow(expect.objectContaining({ status }))
  else expect(attempt).not.toThrow()
})
