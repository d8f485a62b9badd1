/*
 * Fills a new system with hotels, rates, customers, package sales, orders and invoices, by posting
 * to the same endpoints that clients use. The constants describe the data, and sample turns them
 * into records from the hotels down to the bills. Later steps need what earlier ones stored: a
 * trip finds its hotel by position, and an order needs its package. The days are counted back from
 * today, so the data looks recent whenever it is written. A running remainder makes the orders add
 * up to a fixed total.
 */
import { mealPlanPrice, type ConfirmationStatus, type MealPlan, type RoomType } from '@contract/hotels'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { and, eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { countries, states } from '../central/tables'
import { areas } from '../common/tables'
import { agencyOf } from '../customers'
import { invoicesPath } from '../invoices'
import { ordersPath, type SalesOrder } from '../sales'
import { teamMembers } from '../team/tables'
import { hotelsPath, path, type Hotel } from './hotels'
import { packagesPath, type Package } from './packages'
import type { RoomRate } from './rates'
import type { Room } from './rooms'
import type { Stay } from './stay-record'

interface SampleRoom {
  name: string
  category: Room['category']
  type: RoomType[]
  stock: number
  /** The wholesale price of a night in the first and in the second half of the year. */
  prices: [number, number]
}

/**
 * Sent to the server almost as it stands. The contact, city, board and rooms are taken out first,
 * because they are stored in another form or by requests of their own.
 */
interface SampleHotel {
  name: string
  city: string
  address: string
  stars: number
  map_location: string
  contact: [name: string, phone: string]
  /**
   * The price of half board, from which the other meals follow: 900 gives 300 for breakfast and
   * 1350 for full board.
   */
  board: number
  rooms: SampleRoom[]
}

const hotels: SampleHotel[] = [
  {
    name: 'Coral Bay Resort',
    city: 'Red Sea',
    address: 'Sheraton Road, Hurghada',
    stars: 5,
    map_location: '27.2136,33.8430',
    contact: ['Hany Mounir', '+201001230011'],
    board: 900,
    rooms: [
      { name: 'Garden', category: 'deluxe', type: ['single', 'double'], stock: 6, prices: [1100, 1300] },
      { name: 'Lagoon', category: 'deluxe_sea_view', type: ['double', 'triple'], stock: 4, prices: [1500, 1800] },
    ],
  },
  {
    name: 'فندق شاطئ المرجان',
    city: 'Red Sea',
    address: 'طريق القصير، مرسى علم',
    stars: 4,
    map_location: '25.0676,34.8790',
    contact: ['سلمى عبد الرحمن', '+201001230022'],
    board: 600,
    rooms: [
      { name: 'غرفة بشرفة', category: 'deluxe_balcony', type: ['double', 'family'], stock: 5, prices: [950, 1150] },
    ],
  },
  {
    name: 'Nile Terrace Luxor',
    city: 'Luxor',
    address: 'Khaled Ben El Waleed Street, Luxor',
    stars: 3,
    map_location: '25.6872,32.6396',
    contact: ['Girgis Fahmy', '+201001230033'],
    board: 400,
    rooms: [{ name: 'Classic', category: 'budget', type: ['single', 'double'], stock: 8, prices: [600, 700] }],
  },
]

interface Trip {
  /** How many days ago it was sold, and in how many days the guests arrive. Undefined means today. */
  sold: number
  /**
   * Counted back from today like the day of the sale: 80 lies in the past, and -14 is two weeks
   * ahead.
   */
  arrives: number
  /**
   * Departure is arrival minus this number, since days are counted backwards: 80 with 5 nights
   * ends 75 days ago.
   */
  nights: number
  /**
   * The position of the hotel in the list above.
   */
  at: number
  /** The types in which the hotel's first rooms are booked. Without them, the price is typed by hand. */
  rooms?: RoomType[]
  /**
   * Used for the hotel, the transport and the trips of the package alike. A cancelled package gets
   * no order.
   */
  status: ConfirmationStatus
  meal_plan?: MealPlan
  /**
   * The price of the transport. Without it, the package has none.
   */
  transport?: number
  trip?: [name: string, type: string, price: number]
  /**
   * The field of the stays that is filled after booking. Without it, the stays wait for a
   * decision.
   */
  decision?: 'approved_at' | 'declined_at'
  /** Their last payment is late. */
  isLate?: boolean
}

/**
 * Runs from the oldest sale to the newest, and the invoices are written in the same order. The
 * trip without rooms must stay last, because its price is whatever the others leave of the total.
 */
const sold: Trip[] = [
  {
    sold: 88,
    arrives: 80,
    nights: 5,
    at: 0,
    rooms: ['double', 'double'],
    status: 'confirmed',
    meal_plan: 'half_board',
    decision: 'approved_at',
  },
  {
    sold: 79,
    arrives: 70,
    nights: 4,
    at: 2,
    rooms: ['double', 'double'],
    status: 'confirmed',
    transport: 1800,
    trip: ['Karnak by night', 'Sightseeing', 900],
    decision: 'approved_at',
  },
  {
    sold: 66,
    arrives: 58,
    nights: 6,
    at: 1,
    rooms: ['family'],
    status: 'confirmed',
    meal_plan: 'full_board',
    decision: 'approved_at',
    isLate: true,
  },
  { sold: 55, arrives: 40, nights: 3, at: 0, rooms: ['double'], status: 'cancelled', decision: 'declined_at' },
  {
    sold: 43,
    arrives: 33,
    nights: 7,
    at: 0,
    rooms: ['double', 'single'],
    status: 'confirmed',
    transport: 2400,
    decision: 'approved_at',
  },
  {
    sold: 30,
    arrives: 21,
    nights: 4,
    at: 2,
    rooms: ['double'],
    status: 'confirmed',
    transport: 3200,
    trip: ['رحلة بالون فوق الأقصر', 'Sightseeing', 1500],
    decision: 'approved_at',
  },
  {
    sold: 19,
    arrives: 9,
    nights: 5,
    at: 1,
    rooms: ['double', 'family'],
    status: 'confirmed',
    meal_plan: 'breakfast',
    decision: 'approved_at',
  },
  {
    sold: 12,
    arrives: 0,
    nights: 4,
    at: 0,
    rooms: ['double', 'double'],
    status: 'confirmed',
    meal_plan: 'half_board',
    decision: 'approved_at',
  },
  { sold: 0, arrives: -14, nights: 7, at: 1, rooms: ['family'], status: 'not_confirmed' },
  {
    sold: 0,
    arrives: -21,
    nights: 5,
    at: 0,
    status: 'not_confirmed',
    transport: 3200,
    trip: ['رحلة جزيرة الجفتون', 'Boat trip', 1500],
  },
]

/** Travellers who came through an agency. */
const travellers = [
  ['Nadia Helmy', 'Facebook'],
  ['أسرة عبد العزيز', 'Instagram'],
  ['Cairo Diving Club', 'Google'],
  ['Farid Shoukry', 'Website'],
] as const

/** The total of all their orders, and the amounts that the hotels charge for it. */
const [allSales, bills] = [120_000, [42_000, 33_000, 25_000]]

/**
 * Stored as named records before the sales, whose trips use these same names as their type.
 */
const tripTypes = ['Boat trip', 'Safari', 'Sightseeing']

export const sample = async ({ db, as, grant, memberId, daysAgo, branches }: Seeding) => {
  await grant('karim', { hms: ['hms_view_reports', 'hms_view_profit_reports'] })
  // Customers are entered 100 days back, which is before the oldest sale at 88 days.
  const [omar, karim] = [as('omar', { branch: branches[0] }), as('karim', { on: daysAgo(100) })]
  // Karim sells trips, but does not say what the rooms cost.
  const keeper = as('omar', { on: daysAgo(100) })
  // Cities are looked up by the English name of an Egyptian state, so the names in the samples
  // must match the stored ones exactly. A name that is not found gives undefined as its id.
  const inEgypt = await db
    .select({ id: states.id, name: states.name })
    .from(states)
    .innerJoin(countries, and(eq(countries.id, states.country_id), eq(countries.code, 'EG')))
  const places = new Map(inEgypt.map(({ id, name }) => [name.en, id]))
  for (const name of tripTypes)
    await omar.post('modules/common/resources/named-records', { group: 'hms_reservation_trip-type', name })

  const karimId = await memberId('karim')
  // Karim may have no team. The rates are then written without special prices.
  const [team] = await db.select().from(teamMembers).where(eq(teamMembers.member_id, karimId)).limit(1)
  const year = daysAgo(0).getUTCFullYear()
  // The position of a half also picks its price: 0 takes the first of a room's two prices, 1 the
  // second.
  const halves = [
    [`${year}-01-01`, `${year}-06-30`],
    [`${year}-07-01`, `${year}-12-31`],
  ]

  // Keeps the order of the sample hotels, because trips refer to a hotel by its position.
  const offered: { hotel: Hotel; rooms: Room[] }[] = []
  for (const {
    contact: [name, value],
    rooms,
    city,
    board,
    ...hotel
  } of hotels) {
    const stored = await keeper.post<Hotel>(hotelsPath, {
      ...hotel,
      country_code: 'EG',
      city_id: places.get(city),
      wifi: 'free',
      beach: city === 'Luxor' ? 'no' : 'free',
      mp_breakfast_price: board / 3,
      mp_half_board_price: board,
      mp_full_board_price: board * 1.5,
      contacts: [{ name, contact_phone: { value, country: 'EG' } }],
    })
    const at = `${hotelsPath}/${stored.id}`
    const own: Room[] = []
    for (const { prices, ...room } of rooms) {
      // The room must hold the guests booked below, at most two adults with two children.
      const terms = { adults_number: 3, children_number: 2, beds: [{ name: 'big', count: 1 }], base_price: prices[0] }
      // Appends the stored room and reads its id in one step. The list has therefore grown by the
      // time the rates are written, and a length of 1 means the hotel's first room.
      const { id } = (own[own.length] = await keeper.post<Room>(`${at}/rooms`, { ...room, ...terms }))
      // One rate for each type in each half of the year, so a room with two types gets four.
      for (const room_type of room.type)
        for (const [half, [starts_at, ends_at]] of halves.entries()) {
          // A single costs a fifth less: 1100 becomes 880, and its retail price is 1056.
          const wholesale_price = prices[half] * (room_type === 'single' ? 0.8 : 1)
          const rate = await keeper.post<RoomRate>(`${at}/room-rates`, {
            room_id: id,
            room_type,
            starts_at,
            ends_at,
            wholesale_price,
            retail_price: wholesale_price * 1.2,
            group_price: 0,
          })
          // Only the first room of a hotel gets a team price, and only in the second half, since
          // half is 0 in the first. A Garden double at 1300 costs the team 1235.
          if (team && own.length === 1 && half)
            await keeper.post(`${at}/room-rates/${rate.id}/prices`, {
              amount: wholesale_price * 0.95,
              team_ids: [team.team_id],
            })
        }
    }
    offered.push({ hotel: stored, rooms: own })
  }
  await keeper.post(`${path}/rates`, {
    hotel_id: offered[0].hotel.id,
    supplier_name: 'Red Sea Holidays',
    contact_name: 'Nermin Adly',
    contact_phone: '+20 65 355 0110',
    amount: 1250,
    from: `${year}-01-01`,
    to: `${year}-12-31`,
    meal_plan: 'Half board',
    notes: 'Children under six stay free',
  })

  // The position in the list ends each phone number, from 1000 and 1111 up to 1333, so that no two
  // customers share one.
  const guests: { id: number }[] = []
  for (const [index, [company_name, referral]] of travellers.entries())
    guests.push(
      await karim.post('modules/common/resources/customers', {
        company_name,
        referral,
        country_code: 'EG',
        state_id: places.get('Cairo'),
        ...agencyOf[referral],
        cost: 250,
        contacts: [{ name: company_name, contact_phone: { value: `+20101555${1000 + index * 111}`, country: 'EG' } }],
      }),
    )
  // Stays are booked by calendar day, so the time is cut off the ISO text and the UTC day remains.
  const dayOf = (days: number) => daysAgo(days, 9).toISOString().slice(0, 10)

  const ordered: { order: SalesOrder; isLate?: boolean }[] = []
  // What the orders still have to bring in. Each order lowers it, and the last trip takes the
  // rest.
  let left = allSales
  for (const [index, trip] of sold.entries()) {
    // Karim acts as of the day of the sale, so each sale is dated differently.
    const seller = as('karim', { on: daysAgo(trip.sold, 9), branch: branches[0] })
    const { hotel, rooms } = offered[trip.at]
    const stays: Stay[] = []
    for (const [place, room_type] of (trip.rooms ?? []).entries()) {
      // The second booked type takes the second room that offers it, so two doubles at Coral Bay
      // go to Garden and Lagoon. If there are too few such rooms, the hotel's first room is used:
      // the single booked beside a double also lands in Garden.
      const room = rooms.filter(({ type }) => type.includes(room_type))[place] ?? rooms[0]
      const stay = await seller.post<Stay>(`${hotelsPath}/${hotel.id}/room-reservations`, {
        room_id: room.id,
        room_type,
        starts_at: dayOf(trip.arrives),
        ends_at: dayOf(trip.arrives - trip.nights),
        adults_number: room_type === 'single' ? 1 : 2,
        children_number: room_type === 'family' ? 2 : 0,
      })
      stays.push(stay)
      // Made by omar in a request of its own, because stays drop a decision that comes from a
      // member without the right to approve.
      if (trip.decision)
        await as('omar', { on: daysAgo(trip.sold, 12) }).put(`${hotelsPath}/${hotel.id}/room-reservations/${stay.id}`, {
          [trip.decision]: daysAgo(trip.sold, 12),
          // If a part is paid later, the approval says by which date.
          ...(trip.isLate && { payment_due_at: daysAgo(20) }),
        })
    }

    const transport = trip.transport ?? 0
    const [name, type, tripPrice] = trip.trip ?? ['', '', 0]
    // The stays carry the prices that the server worked out from the rates. The meal price is
    // added once for the package, and only if rooms are booked.
    const booked = sumOf(stays, 'price') + (stays.length ? mealPlanPrice(hotel, trip.meal_plan ?? 'no_meal') : 0)
    const others = transport + tripPrice
    // The last package has no rooms yet. Its price is the difference between the others and the total.
    const price = stays.length ? 0 : left - others
    // The customers take turns: with four of them, the fifth trip goes to the first one again.
    const figures = {
      customer_id: guests[index % guests.length].id,
      hotel_id: hotel.id,
      is_hotel_reservation: true,
      hotel_reservation_status: trip.status,
      meal_plan: trip.meal_plan ?? 'no_meal',
      // With booked rooms, the dates are taken from the stays.
      ...(!stays.length && {
        arrives_at: daysAgo(trip.arrives, 12),
        departures_at: daysAgo(trip.arrives - trip.nights, 12),
        nights_no: trip.nights,
      }),
      room_reservation_ids: stays.map(({ id }) => id),
      is_transportation_reservation: transport > 0,
      transportation_price: transport,
      transportation_reservation_status: trip.status,
      trans_pick_up: transport ? 'Tahrir Square, 7:00' : null,
      is_internal_trips_reservation: tripPrice > 0,
      trips: tripPrice
        ? [
            {
              name,
              type,
              price: tripPrice,
              persons_count: 2,
              starts_at: daysAgo(trip.arrives - 1),
              status: trip.status,
            },
          ]
        : [],
    }
    const sale = await seller.post<Package>(packagesPath, { ...figures, price })
    // A cancelled package is not ordered, so it must not lower the remainder either.
    if (trip.status === 'cancelled') continue

    // One of the two parts is 0: with stays the typed price is, without stays the booked sum is.
    const hotelPrice = booked + price
    // For the last trip, transport and boat trip come to 4700, so its hotel price is the remainder
    // less 4700. The remainder then ends at 0.
    left -= hotelPrice + others
    // The cost is 83 percent of the price, rounded to a whole number: transport at 1800 costs
    // 1494. The link ties a line to the trip it sells.
    const line = (name: string, currency_price: number, link = {}) => ({
      name,
      quantity: 1,
      currency_price,
      currency_cost: Math.round(currency_price * 0.83),
      ...link,
    })
    const order = await seller.post<SalesOrder>(ordersPath, {
      customer_id: sale.customer_id,
      saleable_type: sale.model_name,
      saleable_id: sale.id,
      payment_type: trip.isLate ? 'installment' : 'cash',
      items: [
        line('Hotel Reservation', hotelPrice),
        ...(transport ? [line('Transportation Reservation', transport)] : []),
        ...sale.trips.map(({ id, price: amount }) =>
          line(`(${sale.id}) #${id}`, amount, {
            itemizable_type: modelClass.hmsReservationTrip,
            itemizable_id: id,
          }),
        ),
      ],
    })
    // A first part of 3000 is paid on the day of the sale. The rest was due 20 days ago, the same
    // day that the approval of the stay names, and is not marked as completed.
    if (trip.isLate)
      await seller.post('modules/common/sales/scheduled-payments/bulk', {
        payable_type: modelClass.salesOrder,
        payable_id: order.id,
        payments: [
          { amount: 3000, pay_at: daysAgo(trip.sold), status: 'completed' },
          { amount: order.currency_sales - 3000, pay_at: daysAgo(20) },
        ],
      })
    // Collected here and invoiced after the loop, so that all orders exist before the first
    // invoice is written.
    ordered.push({ order, isLate: trip.isLate })
  }

  // Invoices get their numbers in the order of writing, and those of earlier days exist already.
  for (const { order, isLate } of ordered)
    await omar.post(invoicesPath, {
      is_draft: false,
      client_type: 'customer',
      invoiceable_id: order.customer_id,
      targetable_type: modelClass.salesOrder,
      targetable_id: order.id,
      payment_type: order.payment_type,
      ...(isLate && { pay_starts_at: daysAgo(60), pay_ends_at: daysAgo(20), due_date: daysAgo(20) }),
      items: order.items.map(({ id: _, ...line }) => line),
    })

  // The supplier needs an area and any will do, but at least one must be stored already.
  const [area] = await db.select().from(areas).limit(1)
  const supplier = await omar.post<{ id: number }>('modules/common/resources/suppliers', {
    name: 'Red Sea Hotels Booking Office',
    type: 'services',
    currency: 'EGP',
    area_id: area.id,
    contacts: [{ name: 'Nermin Adly', contact_phone: { value: '+201001230044', country: 'EG' } }],
  })
  // Each bill belongs to the hotel at the same position, so there must not be more bills than
  // sample hotels. Together they come to 100,000 against sales of 120,000.
  for (const [index, price] of bills.entries())
    await omar.post('modules/pms/invoices', {
      supplier_id: supplier.id,
      start_date: daysAgo(0),
      currency: 'EGP',
      currency_rate: 1,
      due_days: 30,
      payment_type: 'cash',
      is_draft: false,
      items: [{ name: `Rooms at ${hotels[index].name}`, quantity: 1, price }],
    })
}
