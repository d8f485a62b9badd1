import { one, record } from '../../core/record'
import { resource } from '../../core/resource'
import { states } from '../central/tables'
import { areas, shippingCompanies } from './tables'

const at = (path: string) => `modules/common/resources/${path}`

export const areaRecord = record(areas, { state: one('state_id', () => record(states)) })

export default [
  ...resource(at('areas'), areaRecord, {
    fields: ['name', 'country_code', 'state_id'],
    search: ['name'],
    filters: ['country_code', 'state_id'],
  }),
  ...resource(at('shipping-companies'), shippingCompanies, { fields: ['name'], search: ['name'] }),
]
