import { mayRepeat } from '@contract/customers'
import { t } from '@/core/i18n'

const repeated = (texts: string[]) => {
  const seen = new Set<string>()
  return texts.filter(text => text && seen.size === seen.add(text).size)
}

/** Names and first numbers that a spreadsheet of customers contains twice, if the company does not allow that. */
export const duplicatesIn = ([head = [], ...rows]: unknown[][], setting: unknown, nameColumn = 'company_name') => {
  const column = (key: string) => {
    const place = head.findIndex(heading => heading === key || heading === t(`shared.${key}`))
    return rows.map(row => String(row[place] ?? '').trim())
  }
  const allowed = mayRepeat(setting)
  return {
    names: allowed.name ? [] : repeated(column(nameColumn)),
    numbers: allowed.phone ? [] : repeated(column('contact_phone').map(cell => cell.split(',')[0].trim())),
  }
}
