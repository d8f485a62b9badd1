/** Minutes that the clocks of a time zone, by default those here, are behind UTC at a moment; none for a zone that is not known. */
export const offsetOfZone = (timeZone?: string, at = new Date()) => {
  try {
    const named = at.toLocaleString('en', { timeZone, timeZoneName: 'longOffset' })
    const [, sign, hours, minutes] = /GMT([+-])(\d\d):(\d\d)/.exec(named) ?? []
    return (sign === '+' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) || 0
  } catch {
    return 0
  }
}

export const isTimeZone = (timeZone: string) => {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }))
  } catch {
    return false
  }
}
