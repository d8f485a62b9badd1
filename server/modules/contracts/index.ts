/*
 * Puts together the app's endpoints: contracts, their approval, their own fields and their
 * templates. The import of units is there only for what it does when loaded, so it must stay
 * although no name is taken from it.
 */
import { modelClass } from '@contract/models'
import { defineApp } from '../../core/app-module'
import { put } from '../../core/endpoint'
import { readByApprovers } from '../approvals/record'
import { ownFieldEndpoints } from '../common/own-fields'
import { templateEndpoints } from '../printing/templates'
import { approveContract, contractResource, contractsPath } from './contracts'
import { templateRecord } from './record'
import { sample } from './seed'
import { contractFields } from './tables'
import { fieldNames } from './texts'
import './units'

/**
 * Reading a single contract goes through readByApprovers, and defining fields needs the right to
 * delete contracts.
 */
const endpoints = [
  ...contractResource.served({ get: readByApprovers(modelClass.crmContract) }),
  put(`${contractsPath}/{id}/approve`, approveContract, { for: 'person' }),
  ...ownFieldEndpoints(`${contractsPath}/fields`, contractFields, {
    can: 'crm_delete_contracts',
    fields: ['contract_type'],
  }),
  ...templateEndpoints(`${contractsPath}/templates`, templateRecord),
]

export default defineApp({ endpoints, sample, fieldNames })
