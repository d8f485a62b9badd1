import type { UnitType } from '@contract/real-estates'
import type { Seeding } from '../../core/seeding'
import { keyOf } from '../common/own-fields'
import { projectsPath, unitsPath } from './access'

const offices = {
  name: 'Nile House Offices',
  code: 'NH',
  holder_name: 'Samir El Masry',
  owner_phone_number: '+201001112233',
  operation_company: 'Nile Trading',
  area_name: 'Dokki',
  area_number: 12,
  location: '30.0385,31.2118',
  area_size: 640,
  units_number: 10,
  from_space_size: 28,
  to_space_size: 95,
  facilities: 'Reception, meeting room by the hour, fiber internet, generator',
}

const compound = {
  name: 'كمبوند النخيل',
  code: 'PC',
  holder_name: 'شركة النخيل للتطوير العقاري',
  owner_phone_number: '+201224445566',
  operation_company: 'شركة النخيل للتطوير العقاري',
  area_name: 'السادس من أكتوبر',
  area_number: 7,
  location: '29.9653,30.9312',
  area_size: 84_000,
  units_number: 420,
  from_space_size: 110,
  to_space_size: 420,
  facilities: 'نادٍ اجتماعي، حمامات سباحة، مسجد، منطقة تجارية، أمن على مدار الساعة',
}

type Sample = [code: string, type: UnitType, size: number, price: number, more?: object]

/** Rented by the month. The first three are taken. */
const rented: Sample[] = [
  ['NH-1', 'flat', 28, 1500, { floor1: '1' }],
  ['NH-2', 'flat', 30, 1550, { floor1: '1' }],
  ['NH-3', 'flat', 32, 1600, { floor1: '2' }],
  ['NH-4', 'flat', 45, 2300, { floor1: '2' }],
  ['NH-5', 'flat', 45, 2300, { floor1: '3' }],
  ['NH-6', 'flat', 60, 3200, { floor1: '3' }],
  ['NH-7', 'flat', 95, 5200, { floor1: '4', availability_status: 'delayed' }],
  ['NH-S1', 'shop', 38, 4800, { floor1: '0', purpose: 'commercial' }],
  ['NH-S2', 'shop', 42, 5100, { floor1: '0', purpose: 'commercial' }],
]

const marketed: Sample[] = [
  ['PC-101', 'flat', 118, 3_450_000, { rooms_count: 2, toilets_count: 1, floor1: '1' }],
  ['PC-102', 'flat', 135, 3_900_000, { rooms_count: 3, toilets_count: 2, floor1: '1', view: 'garden' }],
  ['PC-203', 'flat', 135, 4_050_000, { rooms_count: 3, toilets_count: 2, floor1: '2' }],
  ['PC-304', 'flat', 162, 4_900_000, { rooms_count: 3, toilets_count: 3, floor1: '3', view: 'park' }],
  ['PC-T', 'flat', 110, 3_200_000, { rooms_count: 2, toilets_count: 1, stock: 12, notes: 'Twelve equal flats' }],
  ['PC-D1', 'duplex', 240, 7_800_000, { rooms_count: 4, levels_count: 2, floor1: '0', floor2: '1', floor_size: 130 }],
  ['PC-D2', 'duplex', 255, 8_200_000, { rooms_count: 4, levels_count: 2, floor1: '3', floor2: '4', floor_size: 135 }],
  ['PC-P1', 'penthouse', 210, 7_300_000, { rooms_count: 3, levels_count: 1, has_roof: true }],
  [
    'PC-V1',
    'villa',
    380,
    14_500_000,
    { rooms_count: 5, levels_count: 3, villa_type: 'private_villa', has_garden: true },
  ],
  [
    'PC-V2',
    'villa',
    420,
    16_900_000,
    { rooms_count: 6, levels_count: 3, villa_type: 'private_villa', has_garden: true },
  ],
  ['PC-S1', 'shop', 64, 5_600_000, { purpose: 'commercial', floor1: '0' }],
]

/** Units of people who have asked the company to find a buyer. */
const ofPeople: Sample[] = [
  ['ZM-14', 'flat', 190, 6_750_000, { area_name: 'Zamalek', location: '30.0626,31.2197', floor1: '7', view: 'stream' }],
  ['MD-3', 'flat', 145, 3_100_000, { area_name: 'المعادي', location: '29.9602,31.2569', floor1: '2' }],
  ['HL-9', 'roof', 120, 2_400_000, { area_name: 'Heliopolis', location: '30.0911,31.3225' }],
  ['SH-21', 'land', 600, 5_200_000, { area_name: 'الشروق' }],
]

const around = (place: string, index: number) => {
  const [latitude, longitude] = place.split(',').map(Number)
  return `${(latitude + (index % 4) * 0.0042).toFixed(4)},${(longitude + Math.floor(index / 4) * 0.0051).toFixed(4)}`
}

export const sample = async ({ as, grant, daysAgo }: Seeding) => {
  await grant('mona', {
    real_estates: [
      'real_estates_projects_view',
      'real_estates_projects_modify',
      'real_estates_project_items_view',
      'real_estates_project_items_modify',
      'real_estates_modify_item_fields',
      'real_estates_view_reports',
    ],
  })
  const mona = (days: number) => as('mona', { on: daysAgo(days) })
  const keys = await mona(330).post(`${unitsPath}/fields`, {
    name: { en: 'Keys', ar: 'المفاتيح' },
    type: 'select',
    is_searchable: true,
    options: {
      selectable: [
        { key: 'In our office', value: 'office' },
        { key: 'With the guard', value: 'guard' },
      ],
    },
  })
  const custom = (index: number) => ({ [keyOf(keys)]: index % 3 ? 'office' : 'guard' })

  const add = async (days: number, project: { id?: number; location?: string }, units: Sample[], common: object) => {
    for (const [index, [code, type, area_size, price, more]] of units.entries())
      await mona(Math.max(days - index * 3, 0)).post(unitsPath, {
        code,
        type,
        price,
        area_size,
        loading: type === 'land' ? 0 : 18,
        internal_area_size: type === 'land' ? 0 : Math.round(area_size * 0.82),
        project_id: project.id,
        location: project.location && around(project.location, index),
        availability_checked_at: daysAgo(9 + index),
        custom: custom(index),
        ...common,
        ...more,
      })
  }
  await add(328, await mona(330).post(projectsPath, offices), rented, {
    is_rent: true,
    rent_type: 'semi_furnished',
    purpose: 'administrative',
    finishing_type: 'luxe',
    area_name: offices.area_name,
    has_elevator: true,
    has_internet: true,
    has_conditioning: true,
    holder_name: offices.holder_name,
    holder_phone_number: offices.owner_phone_number,
  })
  await add(300, await mona(302).post(projectsPath, compound), marketed, {
    purpose: 'residential',
    payment_type: 'installment',
    finishing_type: 'company',
    area_name: compound.area_name,
    commission: '2%',
    delivery_date: daysAgo(-400),
    holder_name: compound.holder_name,
    holder_phone_number: compound.owner_phone_number,
  })
  await add(9, {}, ofPeople, {
    parent_type: 'people',
    purpose: 'residential',
    finishing_type: 'super_luxe',
    legal_position: 'registered',
    commission: '2.5%',
    holder_name: 'Hany Morcos',
    holder_phone_number: '+201115556677',
    guard_name: 'عم صابر',
  })
}
