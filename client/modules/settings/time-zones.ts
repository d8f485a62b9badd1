/*
 * Builds the choices for the time zone setting from a fixed list of zone names and the browser's
 * own Intl data. Each call works out offsets and labels anew for the current language, then sorts
 * by offset and, where offsets are equal, by label.
 */
import { locale } from '@/core/i18n'

/** One city for each time zone that companies use. */
const cities = `Pacific/Midway Pacific/Honolulu America/Anchorage America/Los_Angeles America/Denver America/Phoenix
America/Chicago America/Mexico_City America/New_York America/Bogota America/Lima America/Halifax America/Caracas
America/Santiago America/St_Johns America/Sao_Paulo America/Argentina/Buenos_Aires Atlantic/South_Georgia
Atlantic/Azores Atlantic/Cape_Verde UTC Europe/London Africa/Accra Africa/Casablanca Africa/Nouakchott Africa/Algiers
Africa/Lagos Africa/Tunis Europe/Berlin Europe/Madrid Europe/Paris Europe/Rome Africa/Cairo Africa/Johannesburg
Africa/Khartoum Africa/Tripoli Asia/Beirut Asia/Gaza Europe/Athens Europe/Bucharest Europe/Kyiv Africa/Mogadishu
Africa/Djibouti Africa/Nairobi Asia/Aden Asia/Amman Asia/Baghdad Asia/Bahrain Asia/Damascus Asia/Kuwait Asia/Qatar
Asia/Riyadh Europe/Istanbul Europe/Moscow Asia/Tehran Asia/Baku Asia/Dubai Asia/Muscat Asia/Tbilisi Asia/Kabul
Asia/Karachi Asia/Tashkent Asia/Kolkata Asia/Kathmandu Asia/Dhaka Asia/Yangon Asia/Bangkok Asia/Jakarta
Asia/Ho_Chi_Minh Asia/Hong_Kong Asia/Kuala_Lumpur Asia/Manila Asia/Shanghai Asia/Singapore Australia/Perth Asia/Seoul
Asia/Tokyo Australia/Adelaide Australia/Brisbane Australia/Sydney Pacific/Noumea Pacific/Auckland Pacific/Tongatapu`.split(
  /\s+/,
)

interface TimeZone {
  tzCode: string
  label: string
}

/**
 * No date is passed, so the result holds for the present moment: Europe/Berlin gives GMT+01:00 in
 * winter and GMT+02:00 in summer. Without such a part the text is empty.
 */
const part = (timeZone: string, timeZoneName: Intl.DateTimeFormatOptions['timeZoneName'], language: string) =>
  new Intl.DateTimeFormat(language, { timeZone, timeZoneName })
    .formatToParts()
    .find(({ type }) => type === 'timeZoneName')?.value ?? ''

/**
 * GMT-03:30 becomes -1 * (3 * 60 + 30) = -210. A plain GMT doesn't match, so the fallback yields
 * 0.
 */
const minutes = (offset: string) => {
  const [, sign, hours, rest = '0'] = /([+-])(\d+):?(\d+)?/.exec(offset) ?? ['', '+', '0']
  return Number(`${sign}1`) * (Number(hours) * 60 + Number(rest))
}

/**
 * From west to east, for example "GMT+02:00 Cairo". In Arabic the name of the zone is shown, since browsers have no
 * names of cities.
 */
export const timeZones = (): TimeZone[] =>
  cities
    .map(tzCode => {
      // Asked for in English whatever the locale, since minutes reads the sign and the digits out
      // of this text.
      const offset = part(tzCode, 'longOffset', 'en')
      // Takes the last piece, so America/Argentina/Buenos_Aires becomes Buenos Aires.
      const city = tzCode.split('/').at(-1)!.replaceAll('_', ' ')
      const name = locale.value === 'en' ? city : part(tzCode, 'shortGeneric', locale.value)
      // The two invisible characters isolate the offset, which keeps its sign and digits in order
      // within a right-to-left line. The minutes are there for the sorting.
      return { tzCode, label: `\u2066${offset}\u2069 ${name}`, minutes: minutes(offset) }
    })
    .sort((a, b) => a.minutes - b.minutes || a.label.localeCompare(b.label))
