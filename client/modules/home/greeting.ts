/**
 * Picks greeting and icon by hour: below 12, below 18, or later.
 */
export const greetingAt = (hour: number) => {
  if (hour < 12) return { text: 'shared.good_morning', icon: 'sun' }
  if (hour < 18) return { text: 'shared.good_afternoon', icon: 'cloud-sun' }
  return { text: 'shared.good_evening', icon: 'moon' }
}
