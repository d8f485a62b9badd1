/*
 * Adds a company from the command line, or prints the apps to choose from. The arguments become an
 * order, and the order is checked before a database is opened. Then this process writes to the
 * database itself or, if a running server holds the data folder, passes the order to that server.
 * Either way the result is a refusal with its reason, or the address and owner to print.
 */
import { parseArgs } from 'node:util'
import { addCompany, describedApps, faultOfOrder, type CompanyOrder } from '../server/companies/add'
import { openData } from '../server/companies/data'
import { askRunningServer, FolderInUse } from '../server/core/folder'
import { CannotStart, giveUp } from '../server/core/start'
import { serverSettings } from '../server/settings'

const usage = new CannotStart(
  'npm run add-company -- <subdomain> <e-mail of the owner> [--name "Acme Ltd"] [--currency USD] [--country US] [--apps crm,invoices]\n' +
    'npm run add-company -- --apps list',
)

const readOrder = (): CompanyOrder => {
  try {
    const text = { type: 'string' } as const
    const options = { name: text, currency: text, country: text, apps: text }
    const { values, positionals } = parseArgs({ options, allowPositionals: true })
    if (values.apps === 'list') {
      console.log(describedApps().join('\n'))
      process.exit()
    }
    // Thrown inside the `try`, so a wrong number of words ends in the same usage text as a flag
    // that `parseArgs` rejects.
    if (positionals.length !== 2) throw usage
    return { subdomain: positionals[0], email: positionals[1], ...values }
  } catch {
    return giveUp(usage)
  }
}

const add = async (order: CompanyOrder): ReturnType<typeof addCompany> => {
  // A slip must not leave a new database behind.
  const refused = faultOfOrder(order)
  if (refused) return { refused }
  try {
    const database = await openData(undefined, console.log)
    return await addCompany(database, order).finally(() => database.close())
  } catch (error) {
    // A running server has locked its embedded database, so it adds the company itself.
    const answer = error instanceof FolderInUse && (await askRunningServer(serverSettings.DATA_DIR, order))
    // For any error but a folder in use, `answer` is false, and the error itself is reported.
    return answer || giveUp(error)
  }
}

const added = await add(readOrder())
if ('refused' in added) giveUp(new CannotStart(added.refused))
else {
  const { address, email, password, country, timeZone } = added
  const lines = password
    ? [
        `Password    ${password}  (shown only now)`,
        `Home        ${country}, on the clock of ${timeZone}; the settings can name another`,
      ]
    : ['It has the named apps now.']
  console.log([`Address     ${address}`, `Owner       ${email}`, ...lines].join('\n'))
}
process.exit()
