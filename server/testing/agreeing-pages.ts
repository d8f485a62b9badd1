import { agreeingAccounts } from './agreeing-accounts'
import { agreeingAges } from './agreeing-ages'
import { agreeingOrders } from './agreeing-orders'
import { agreeingSales } from './agreeing-sales'
import type { newCompany } from './company'
import { agreeingFigures } from './figures'
import { sameForAccountants } from './statements'

/** Checks that all pages tell the same of what has been sold, bought, paid and owed, to whoever reads them. */
export const agreeingPages = async (here: Awaited<ReturnType<typeof newCompany>>) => {
  await agreeingFigures(here)
  await agreeingSales(here)
  await agreeingOrders(here)
  await agreeingAccounts(here)
  await agreeingAges(here)
  await sameForAccountants(here)
}
