/*
 * Copies the suite's data from the data folder into the PostgreSQL database that DATABASE_URL
 * names, and prints the number of rows.
 */
import { serverAddress } from '../server/companies/data'
import { copyToServer } from '../server/companies/move'
import { CannotStart, giveUp } from '../server/core/start'
import { serverSettings } from '../server/settings'

const copy = async () => {
  const address = serverAddress()
  // Ends in `giveUp` below, as a failed copy does.
  if (!address) throw new CannotStart('Name an empty database: DATABASE_URL=postgres://... npm run copy-to-postgres')
  const rows = await copyToServer(serverSettings.DATA_DIR, address)
  console.log(`${rows.toLocaleString('en')} rows copied. From now on start the suite with this DATABASE_URL.`)
  process.exit()
}
await copy().catch(giveUp)
