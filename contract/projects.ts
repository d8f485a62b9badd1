export const projectTypes = ['individuals', 'companies'] as const

/** A project is "pending" until somebody chooses one of the others. */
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

/** Of a project, and of a supplier's quotation for it. */
export const mostProjectFiles = 3
