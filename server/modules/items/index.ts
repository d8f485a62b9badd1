import { resource } from '../../core/resource'
import { itemRecord } from './record'

export default resource('modules/common/resources/items', itemRecord, {
  methods: ['list', 'get'],
  fields: [],
  search: ['name', 'code'],
})
