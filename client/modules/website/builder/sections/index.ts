export interface DpbPresetSection {
  name: string
  /** One `section` element, as it enters the page. */
  markup: string
}

/** In the order of the palette. Each group loads when it is first opened. */
export const sectionGroups: Record<string, () => Promise<DpbPresetSection[]>> = {
  Hero: async () => (await import('./hero')).default,
}
