/*
 * Fills the database with a large, regular service history and then measures how service orders,
 * one contract and six reports are read from it. The rows build on each other: contracts and their
 * devices lead to orders, orders to readings and repairs, and some repairs to spare parts that
 * leave the stock. The first three figures have a fixed limit alone, while each report also gets a
 * baseline in plain SQL. Three of these baselines share one fragment for stock movements, so a
 * change there shifts all three.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { contractsPath, requestsPath } from './access'

const reports = 'modules/afs/reports'
/**
 * Spread into the options of each report. atMostTimes goes together with a baseline, so the
 * figures without one give just their own atMost.
 */
const byReport = { atMostTimes: 1.5, atMost: 1000 }

/** 1,000 contracts, each with four units and one counter, which were read in 50 service orders. */
export default defineBench(async ({ owner, fill, figure }) => {
  // A subquery for the lowest id of a table, so that rows can refer to others wherever the ids
  // start. Adding to it relies on ids without gaps: customers + n - 1 leads from the first
  // customer for n = 1 to the last for n = 1,000, and items + 1 is the toner, inserted after the
  // printer.
  const first = (table: string) => sql`(select min(id) from ${sql.identifier(table)})`
  // The order of the statements matters, because later ones select from tables that earlier ones
  // fill. Remainders of ids decide what happens to an order: of 50 consecutive ids, 49 get a
  // repair, and the nine of these that are divisible by 5 also get a spare part, a delivery note
  // and a stock movement. The orders of a contract are a week apart, from 343 days ago until now,
  // so they fall within the coverage that began a year ago.
  await fill(
    sql`insert into customers (company_name, country_code, referral) select 'Buyer ' || n, 'EG', 'Website' from generate_series(1, 1000) n`,
    sql`insert into items (name, code) values ('Printer', 'PRN'), ('Toner', 'TNR')`,
    sql`insert into afs_consumption_costs (name) values ('Black')`,
    sql`insert into warehouses (name, branch_id, display_id) select 'Main', min(id), 1 from branches`,
    sql`insert into afs_contracts (contractable_id, coverage_starts_at, representative_id, response_time)
      select ${first('customers')} + n - 1, now() - interval '1 year', ${owner.id}::int, 4 from generate_series(1, 1000) n`,
    sql`insert into afs_contract_devices (contract_id, position, item_id, cost, device_unit_codes, consumption_costs)
      select id, 0, ${first('items')}, 450, jsonb_build_array('A-' || id, 'B-' || id, 'C-' || id, 'D-' || id),
        jsonb_build_object(${first('afs_consumption_costs')}::text, '{"amount": 1000, "cost": 0.35}'::jsonb) from afs_contracts`,
    sql`insert into afs_requests (serviceable_id, contract_id, member_id, representative_id, created_at, warranty_type)
      select contractable_id, id, ${owner.id}::int, ${owner.id}::int, now() - (50 - n) * interval '7 days', 'contract'
      from generate_series(1, 50) n, afs_contracts`,
    sql`insert into afs_request_devices (request_id, position, item_id, device_unit_codes)
      select afs_requests.id, 0, item_id, afs_contract_devices.device_unit_codes
      from afs_requests join afs_contract_devices using (contract_id)`,
    sql`insert into afs_readings (request_id, device_id, contract_device_id, consumption_id, unit_code, amount)
      select request_id, device.id, null, ${first('afs_consumption_costs')}, code, request_id
      from afs_request_devices device, jsonb_array_elements_text(device_unit_codes) code`,
    sql`insert into afs_repairs (service_id, repair_type, repaired_at, labor_cost, distance, created_at)
      select id, 'client_visit', created_at + interval '5 hours', 90, 0.1, created_at + interval '5 hours'
      from afs_requests where id % 50 > 0`,
    sql`insert into afs_spare_parts (repair_id, position, service_device_id, unit_code, item_id, quantity, price, is_confirmed)
      select afs_repairs.id, 0, device.id, device_unit_codes ->> 0, ${first('items')} + 1, 1, 950, true
      from afs_repairs join afs_request_devices device on request_id = service_id where service_id % 5 = 0`,
    sql`insert into stock_transactions (branch_id, display_id, type, state, date, day, warehouse_id, reference_type, reference_id)
      select ${first('branches')}, row_number() over (), 'delivery_note', 'completed', created_at, created_at, ${first('warehouses')},
        ${modelClass.afsServiceRequest}, service_id from afs_repairs where service_id % 5 = 0`,
    sql`insert into stock_transaction_items (transaction_id, item_id, quantity, price, cost, value)
      select id, ${first('items')} + 1, 1, 950, 640, 640 from stock_transactions`,
    sql`insert into stock_movements (transaction_id, item_id, warehouse_id, day, quantity, value)
      select id, ${first('items')} + 1, warehouse_id, day, -1, -640 from stock_transactions`,
  )

  await figure('20 of 50,000 service orders', () => owner.get(`${requestsPath}?per_page=20`), { atMost: 50 })
  // Takes whichever contract the list shows first. Its id is used twice: in the path below, and in
  // the device code of the history report, which exists because the fill names units after the id
  // of their contract.
  const [{ id }] = (await owner.get(`${contractsPath}?per_page=1`)).body.data
  await figure('A contract with all that it answers', () => owner.get(`${contractsPath}/${id}`), { atMost: 50 })
  // The fill gives no repair to orders whose id is divisible by 50, so about 1,000 of the 50,000
  // are still open.
  await figure('What waits for a visit', () => owner.get(`${requestsPath}/delayed-requests`), { atMost: 200 })

  // Movements of spare parts: those that left the stock, and those that came back.
  const parts = sql`stock_transactions delivery join afs_requests on afs_requests.id = delivery.reference_id
    join stock_transactions note on coalesce(note.related_id, note.id) = delivery.id
    join stock_movements on transaction_id = note.id`
  // The limit applies here, before the repairs are joined, so an order with several repairs cannot
  // push others out of the 15.
  const orders = sql`select id, created_at, member_id, representative_id from afs_requests order by id desc limit 15`
  const count = sql`select count(*) from afs_requests`
  // Stock that leaves has a negative value, so the sign is turned: a toner moved at -640 adds 640
  // to its client. The inner joins leave out clients without any movement.
  await figure('Sales and maintenance by client', () => owner.get(`${reports}/client-sales`), {
    baseline: sql`select company_name, sum(-value) from ${parts} join customers on customers.id = serviceable_id
      group by serviceable_id, company_name order by 1 limit 15`,
    ...byReport,
  })
  // Costs, invoices, visits and parts are grouped in separate queries, because in a single join
  // their rows would multiply each other and inflate the sums. The cost of a line counts per unit:
  // 450 with four codes gives 1,800. The left join keeps orders without a repair in count(*),
  // while the filter counts client visits alone.
  await figure('Contracts with their costs', () => owner.get(`${reports}/contracts`), {
    baseline: [
      sql`select count(*) from afs_contracts`,
      sql`select contract_id, sum(cost * jsonb_array_length(device_unit_codes)) from afs_contract_devices
        where contract_id in (select id from afs_contracts order by id desc limit 15) group by 1`,
      sql`select targetable_id, sum(total) from invoices where targetable_type = ${modelClass.afsServiceContract}
        and targetable_id in (select id from afs_contracts order by id desc limit 15) group by 1`,
      sql`select contract.id, count(*), count(*) filter (where repair_type = 'client_visit')
        from (select id from afs_contracts order by id desc limit 15) contract
        join afs_requests on contract_id = contract.id left join afs_repairs on service_id = afs_requests.id group by 1`,
      sql`select contract_id, sum(-value) from ${parts}
        where contract_id in (select id from afs_contracts order by id desc limit 15) group by 1`,
    ],
    ...byReport,
  })
  await figure('Spare parts', () => owner.get(`${reports}/spare-items`), {
    baseline: [
      sql`select * from afs_spare_parts join afs_repairs on afs_repairs.id = repair_id
        join afs_requests on afs_requests.id = service_id order by afs_spare_parts.id desc limit 15`,
      sql`select count(*) from afs_spare_parts join afs_repairs on afs_repairs.id = repair_id
        join afs_requests on afs_requests.id = service_id`,
    ],
    ...byReport,
  })
  // Left joins keep an order that has no repair, member or representative. Members and users are
  // each joined twice, once for member_id and once for representative_id, so the second pair needs
  // its own aliases.
  await figure('Distances of repairs', () => owner.get(`${reports}/repair-distance`), {
    baseline: [
      sql`select * from (${orders}) orders left join afs_repairs on service_id = orders.id
        left join members on members.id = member_id left join users on users.id = user_id
        left join members agents on agents.id = representative_id left join users agent on agent.id = agents.user_id`,
      count,
    ],
    ...byReport,
  })
  // The codes are searched as text, so the pattern matches anywhere in the array: for id 7 it
  // finds A-7, but also A-70 and A-700.
  await figure('The history of a device', () => owner.get(`${reports}/device_history?device_code=A-${id}`), {
    baseline: [
      sql`select id from afs_requests where id in (
        select request_id from afs_request_devices where device_unit_codes::text ilike ${`%A-${id}%`}) order by id desc limit 15`,
    ],
    ...byReport,
  })
  // An order is late if it has no finished repair and its visit date has passed. Without a visit
  // date, its creation plus the response time of the contract counts: with the 4 hours of the
  // fill, an order from a week ago is late and one created just now is not. If there is neither a
  // visit date nor a contract, the comparison gives null and the order is not counted.
  await figure('The dashboard', () => owner.get(`${reports}/dashboard`), {
    baseline: [
      sql`select repaired, repaired_at is null, representative_id is null, count(*), sum(labor_cost)
        from afs_requests left join afs_repairs on service_id = afs_requests.id group by 1, 2, 3`,
      sql`select repair_type, type, count(*) from afs_requests join afs_repairs on service_id = afs_requests.id group by 1, 2`,
      sql`select sum(-value) from ${parts}`,
      sql`select count(*) from afs_requests left join afs_contracts on afs_contracts.id = contract_id
        where not exists (select from afs_repairs where service_id = afs_requests.id and repaired_at is not null)
          and coalesce(visit_date, afs_requests.created_at + response_time * interval '1 hour') < now()`,
      sql`select created_at::date, count(*) from afs_requests where created_at > date_trunc('month', now()) group by 1`,
      sql`select repaired_at::date, count(*) from afs_repairs where repaired_at > date_trunc('month', now()) group by 1`,
    ],
    ...byReport,
  })
})
