import { defineApp } from '../../core/app-module'
import { resource } from '../../core/resource'
import './account'
import { supplierRecord } from './record'
import { sample } from './seed'

const endpoints = resource('modules/common/resources/suppliers', supplierRecord, {
  methods: ['list', 'get'],
  fields: [],
  search: ['name'],
})

export default defineApp({ endpoints, sample })
