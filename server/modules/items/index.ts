import { defineApp } from '../../core/app-module'
import { resource } from '../../core/resource'
import { itemRecord } from './record'
import { sample } from './seed'

const endpoints = resource('modules/common/resources/items', itemRecord, {
  methods: ['list', 'get'],
  fields: [],
  search: ['name', 'code'],
})

export default defineApp({ endpoints, sample })
