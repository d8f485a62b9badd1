import { sharedColumn } from '@/components/list/columns'

/** The columns that reports have for every package. */
export const packageColumns = {
  reference: sharedColumn({ key: 'id', title: 'shared.reference', text: ({ value }) => `#${value}` }),
  created: sharedColumn({ key: 'created_at', title: 'hms.reservation_date', kind: 'datetime' }),
  rooms: sharedColumn({ key: 'rooms_no', title: 'hms.rooms_no', kind: 'number' }),
  adults: sharedColumn({ key: 'adults_no', title: 'hms.adults_no', kind: 'number' }),
  children: sharedColumn({ key: 'child_no', title: 'hms.child_no', kind: 'number' }),
  nights: sharedColumn({ key: 'nights_no', title: 'hms.nights_no', kind: 'number' }),
}
