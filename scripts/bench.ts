import { sql } from 'drizzle-orm'
import { chromium } from 'playwright-core'
import { createApp } from '../server/core/app'
import { openDatabase } from '../server/core/database'
import { temporaryFolder } from '../server/testing/data'
import { endpoints } from '../server/modules'
import { newCompany } from '../server/testing/company'
import { startSuite } from '../e2e/start'
import { chromiumProgram } from '../e2e/program'

const rows = 100_000
const print = (name: string, value: number, unit: string, baseline?: number) =>
  console.log(
    `${name.padEnd(58)}${value.toFixed(unit === 'kB' ? 0 : 1).padStart(8)} ${unit}` +
      (baseline ? `   ${(value / baseline).toFixed(1)} x baseline` : ''),
  )

const median = async (work: () => Promise<unknown>, times = 15) => {
  const taken: number[] = []
  for (let run = 0; run < times; run++) {
    const started = performance.now()
    await work()
    taken.push(performance.now() - started)
  }
  return taken.sort((a, b) => a - b)[Math.floor(times / 2)]
}

const benchServer = async () => {
  const database = await openDatabase(process.env.DATABASE_URL || temporaryFolder())
  const { tenant, owner } = await newCompany(database, createApp(database, endpoints))
  await database.tenant(tenant.id, async db => {
    await db.execute(sql`
      insert into areas (name, country_code, created_at)
      select jsonb_build_object('en', 'Area ' || n, 'ar', 'منطقة ' || n), (array['EG','SA','AE','JO'])[n % 4 + 1],
        now() - n * interval '5 minutes'
      from generate_series(1, ${rows}) n`)
  })
  await database.system(db => db.execute(sql`analyze`))
  const bare = (statement: ReturnType<typeof sql>) =>
    median(() => database.tenant(tenant.id, db => db.execute(statement)))

  const page = await median(() => owner.get('modules/common/resources/areas?per_page=20&page=40'))
  print(
    `A page of 20 out of ${rows} records, with relations`,
    page,
    'ms',
    await bare(sql`select * from areas order by id desc limit 20 offset 780`),
  )
  const grouped = sql`select country_code, date_trunc('month', created_at) as month, count(*) from areas group by 1, 2 order by 1, 2`
  print(`A grouped report over ${rows} records`, await bare(grouped), 'ms')
  await database.close()
}

const benchClient = async () => {
  const suite = await startSuite()
  const browser = await chromium.launch({
    executablePath: chromiumProgram(),
    args: ['--disable-background-networking'],
  })
  const weigh = async (path: string, subdomain?: string) => {
    const context = await browser.newContext({ locale: 'en', baseURL: suite.address })
    const page = await context.newPage()
    if (subdomain) await context.addInitScript(name => localStorage.setItem('qv_tenant_subdomain', name), subdomain)
    const network = await context.newCDPSession(page)
    const kinds = new Map<string, string>()
    let bytes = 0
    await network.send('Network.enable')
    network.on('Network.responseReceived', ({ requestId, type }) => kinds.set(requestId, type))
    network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
      if (['Script', 'Stylesheet'].includes(kinds.get(requestId)!)) bytes += encodedDataLength
    })
    await page.goto(path)
    await page.waitForLoadState('networkidle')
    await context.close()
    return bytes / 1024
  }
  print('Login page, compressed script and style (at most 250)', await weigh('/auth/login', 'demo'), 'kB')
  await browser.close()
  await suite.stop()
}

await benchServer()
await benchClient()
process.exit()
