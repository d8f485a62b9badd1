import { resource } from '../../core/resource'
import { supplierRecord } from './record'

export default resource('modules/common/resources/suppliers', supplierRecord, {
  methods: ['list', 'get'],
  fields: [],
  search: ['name'],
})
