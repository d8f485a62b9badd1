import appointments from './appointments'
import comments from './comments'
import memberImport from './member-import'
import notes from './notes'
import permissionSets from './permission-sets'
import staff from './staff'
import teams from './teams'
import whatsapp from './whatsapp'

export default [
  ...memberImport,
  ...staff,
  ...teams,
  ...permissionSets,
  ...notes,
  ...comments,
  ...appointments,
  ...whatsapp,
]
