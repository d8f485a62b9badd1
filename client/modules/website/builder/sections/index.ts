import type { DpbPresetSection } from './parts'

export type { DpbPresetSection }

type Group = Promise<{ default: DpbPresetSection[] }>

/** The groups in the order of the palette. Each is loaded when the user first opens it. */
export const sectionGroups: Record<string, () => Group> = {
  Hero: () => import('./hero'),
  Content: () => import('./content'),
  Features: () => import('./features'),
  Gallery: () => import('./gallery'),
  'Call To Action': () => import('./call-to-action'),
  FaQ: () => import('./faq'),
  Pricing: () => import('./pricing'),
  Team: () => import('./team'),
  Testimonials: () => import('./testimonials'),
  Footer: () => import('./footer'),
}
