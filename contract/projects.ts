export const projectTypes = ['individuals', 'companies'] as const

/** A project is "pending" until somebody chooses another status. */
export const projectStatuses = [
  'pending',
  'in_process',
  'contracted',
  'stopped',
  'postponed',
  'under_study',
  'losted',
] as const

export const projectStates = ['possible', 'priced', 'in_hand', 'tender'] as const

/** The most files for a project, or for a supplier's quotation for it. */
export const mostProjectFiles = 3

/** The possible values for each of these fields, with their message keys. */
export const projectChoices = {
  type: { individuals: 'crm.individuals', companies: 'crm.project_companies' },
  status: {
    in_process: 'crm.project_status_pending',
    contracted: 'shared.project_status_completed',
    stopped: 'crm.project_status_stopped',
    postponed: 'crm.project_status_postponed',
    under_study: 'crm.project_status_studying',
    losted: 'crm.project_status_lost',
  },
  state: {
    possible: 'shared.project_state_possible',
    priced: 'shared.project_state_priced',
    in_hand: 'crm.project_state_contracted',
    tender: 'shared.project_state_tender',
  },
}

export type ProjectChoice = keyof typeof projectChoices

/** Columns of a spreadsheet besides name and area, with the message keys of their headings. */
export const projectSheetColumns = {
  customer: 'shared.customer',
  project_type: 'crm.project_type',
  status: 'shared.status',
  project_state: 'crm.project_state',
  owner_name: 'shared.owner_name',
  owner_phone: 'shared.owner_phone',
  consultant_name: 'shared.consultant_name',
  consultant_phone: 'crm.consultant_phone',
  expected_finish_date: 'crm.project_expected_finish_date',
  expected_finish_amount: 'crm.project_expected_finish_amount',
  expected_finish_rate: 'crm.project_expected_finish_rate',
  location: 'shared.location',
  notes: 'shared.notes',
}
