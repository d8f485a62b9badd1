/*
 * Turns the choice lists of the projects contract into select options and coloured badges. Both
 * read their labels from the same contract entry, so an option and the badge of its value share
 * one translation key. The option is already translated, while the badge still carries the key.
 */
import { projectChoices, type ProjectChoice } from '@contract/projects'
import type { Badge } from '@/components/list/columns'
import { t } from '@/core/i18n'

const labelsOf = (field: ProjectChoice): Record<string, string> => projectChoices[field]

/**
 * Gives back a function, so the labels are translated at each call and not once when the module
 * loads.
 */
const optionsOf = (field: ProjectChoice) => () =>
  Object.entries(labelsOf(field)).map(([value, key]) => ({ value, label: t(key) }))

export const projectTypeOptions = optionsOf('type')
export const projectStatusOptions = optionsOf('status')
export const projectStateOptions = optionsOf('state')

/**
 * A new choice in the contract needs a tone here too: the inner keys are plain strings, so the
 * type check does not miss one.
 */
const tones: Record<ProjectChoice, Record<string, Badge[1]>> = {
  type: { individuals: 'primary', companies: 'success' },
  status: {
    in_process: 'primary',
    postponed: 'info',
    contracted: 'success',
    under_study: 'warning',
    losted: 'danger',
    stopped: 'dark',
  },
  state: { in_hand: 'primary', tender: 'success', possible: 'warning', priced: 'danger' },
}

/** A status that nobody has chosen has no badge. */
export const projectBadges = (field: ProjectChoice, value: string): Badge[] =>
  labelsOf(field)[value] ? [[labelsOf(field)[value], tones[field][value]]] : []
