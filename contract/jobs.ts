// Possible values for jobs and applications, in the order in which forms offer them. Their names are in `hr.json`.

export const jobPeriods = ['full_time', 'part_time'] as const
export const jobLocations = ['in_house', 'remote', 'hybrid'] as const
export const careerLevels = ['student', 'entry', 'experienced', 'manager', 'senior', 'lead'] as const
export const educationLevels = [
  'none',
  'primary',
  'preparatory',
  'secondary',
  'bachelor',
  'master',
  'doctorate',
  'other',
] as const

/** "none" means that the applicant does not fit. */
export const applicationStates = ['pending', 'fit', 'none'] as const
export type ApplicationState = (typeof applicationStates)[number]

/** The types of files that an applicant can send as his CV. */
export const cvTypes = [
  'application/pdf',
  'text/csv',
  'text/plain',
  'application/msword',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
]

export const longestJobDescription = 4000
/** Of what an applicant tells about his present job. */
export const longestApplication = 5000
