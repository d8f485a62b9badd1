import type { Name, Person } from '../people'

/** What needs another program, ends the session, answers a file, or tells only the news of the last minutes. */
const left =
  /export|install|logout|^auth\/(?!user)|^central|captcha|sso|third-party|fm\/view|oauth|whatsapp|facebook|qr|orders\/changes/i

const shared = 'modules/common/resources'

/** The lists with the records that these parameters name. The others name records of the list before them. */
const lists: Record<string, string> = {
  customer: `${shared}/customers`,
  item_id: `${shared}/items`,
  order: `${shared}/sales-orders`,
  service_id: 'modules/afs/after-sale-services',
  group: 'modules/common/sales/offers/groups',
  target: 'modules/crm/targets',
  complaint: 'modules/crm/complaints',
  line: 'modules/prod/lines',
  hotel_id: 'modules/hms/hotels',
  rate_id: 'modules/hms/rates',
  warehouse_id: 'modules/wsm/warehouses',
  member_id: 'modules/team/members',
  task_id: 'modules/tm/tasks',
}

const everything = 'branch_id=all&per_page=500&date_range[]=2000-01-01&date_range[]=2100-01-01'

/** Most addresses that are read of one route. */
const mostOfRoute = 20

const rowsIn = (body: any): any[] =>
  [body, body?.data, body?.data?.data, body?.reports?.data, body?.reports].find(Array.isArray) ?? []

const firstAndLast = <T>(list: T[], count: number) => [...new Set([...list.slice(0, count), ...list.slice(-count)])]

/** The addresses of all routes, with ids of the first and the last records in place of parameters. */
export const addressesOf = async (owner: Person, routes: string[]) => {
  const known = new Map<string, unknown[]>()
  const idsIn = async (list: string) => {
    if (!known.has(list)) {
      const { body } = await owner.ask('GET', `${list}?per_page=500&branch_id=all`)
      const ids = rowsIn(body).map(row => row?.id ?? row?.name)
      known.set(
        list,
        ids.filter(id => id !== undefined),
      )
    }
    return known.get(list)!
  }
  const filledIn = async (route: string) => {
    let begun: string[] = []
    for (const [place, part] of route.split('/').entries()) {
      const parameter = /^\{(\w+)\}$/.exec(part)?.[1]
      if (!place) begun = [part]
      else if (!parameter) begun = begun.map(path => `${path}/${part}`)
      else {
        const each = begun.length > 1 ? 1 : 6
        const found = await Promise.all(
          begun.map(async path => {
            const ids = firstAndLast(await idsIn(lists[parameter] ?? path), each)
            return ids.map(id => `${path}/${encodeURIComponent(String(id))}`)
          }),
        )
        begun = found.flat().slice(0, mostOfRoute)
      }
    }
    return begun
  }
  const addresses: string[] = []
  for (const route of routes.filter(path => !left.test(path))) addresses.push(...(await filledIn(route)))
  return addresses.flatMap(path => (/\/\d+$/.test(path) ? path : [path, `${path}?${everything}`]))
}

export interface Reading {
  name: Name
  path: string
  status: number
  body: unknown
}

/** Reads these addresses as each of the people. */
export const readAll = async <Reader extends Name>(
  people: Record<Reader, Person>,
  names: readonly Reader[],
  addresses: string[],
) => {
  const readings: Reading[] = []
  for (const name of names) {
    const open = addresses.values()
    const read = async () => {
      for (const path of open) readings.push({ name, path, ...(await people[name].ask('GET', path)) })
    }
    await Promise.all([read(), read(), read()])
  }
  return readings
}
