import { defineApp } from '../../core/app-module'
import appointments from './appointments'
import comments from './comments'
import memberImport from './member-import'
import notes from './notes'
import permissionSets from './permission-sets'
import { sample } from './seed'
import staff from './staff'
import teams from './teams'
import whatsapp from './whatsapp'

const endpoints = [
  ...memberImport,
  ...staff,
  ...teams,
  ...permissionSets,
  ...notes,
  ...comments,
  ...appointments,
  ...whatsapp,
]

export default defineApp({ endpoints, sample })
