/*
 * Offers reference data such as countries, currencies and static pages, together with lookups by
 * id, code or slug. Most of the lists are marked as cached, while states are fetched for one
 * country at a time. Searches for countries and currencies fetch the list first and then filter it
 * here. A change of language fetches the lists again that already hold something.
 */
import { plainLetters } from '@contract/letters'
import { watch } from 'vue'
import type { AnyRecord, Id } from '../crud'
import { locale } from '../i18n'
import { appStore, collection } from '../store'

export interface Country {
  id: number
  name: string
  /** The code of the country. */
  country: string
  has_states: boolean
}

export interface Currency {
  code: string
}

export interface NamedPlace {
  id: number
  name: string
}

export interface StaticPage {
  slug: string
  title: string
  description: string
}

const central = { central: true }
const cached = { central: true, cached: true }

/** Data that are the same for every tenant. */
export const useCentralStore = appStore(
  'central',
  'resources',
  {
    industries: collection<NamedPlace>(cached),
    countries: collection<Country>({ ...cached, path: '/geo/countries' }),
    states: collection<NamedPlace>({ ...central, path: '/geo/children/{country}' }),
    currencies: collection<Currency, Record<string, Currency>>(cached),
    static_pages: collection<StaticPage>({ ...cached, idKey: 'slug' }),
    invoice_templates: collection({ ...cached, path: '/invoices/templates' }),
  },
  ({ industries, countries, states, currencies, static_pages, invoice_templates }) => {
    // The search text is taken out of the parameters and never sent. Names and text both pass
    // through plainLetters before they are compared.
    const fetchCountries = async ({ search, ...params }: AnyRecord = {}) => {
      const fetched = await countries.refetch(params, true)
      const wanted = plainLetters(String(search ?? ''))
      // Without a search text, or when the request brought no data, the answer goes back as it
      // came.
      if (!wanted || !fetched?.data) return fetched
      return { ...fetched, data: fetched.data.filter(({ name }) => plainLetters(name).includes(wanted)) }
    }

    // The currencies come as an object with the codes as its keys. The search respects case, so
    // 'US' finds 'USD' but 'us' does not, and an empty text gives all codes.
    const searchCurrencies = async (text = '') => {
      const fetched = await currencies.refetch({}, true)
      return Object.keys(fetched?.data ?? {}).filter(code => code.includes(text))
    }

    // Makes the lookups below compare the `country` code instead of the id.
    const byCode = { idKey: 'country' }

    // The server sends names in the language of the request. The old names stay visible until the new ones arrive.
    watch(locale, () => {
      // Object.keys serves both the arrays and the currencies object. The states are left out
      // because their path needs a country. If a request fails, the error is dropped.
      for (const { list, refetch } of [industries, countries, currencies, static_pages, invoice_templates])
        if (Object.keys(list.data).length) refetch().catch(() => {})
    })

    return {
      fetchCountries,
      searchCurrencies,
      fetchStates: async (country: Id, params?: AnyRecord) => states.under(country).refetch(params),
      findIndustry: (id?: Id) => industries.find(id),
      findCountry: (id?: Id) => countries.find(id),
      findCountryAsync: (id?: Id) => countries.findAsync(id),
      findCountryByCode: (code?: string) => countries.find(code, byCode),
      findCountryByCodeAsync: (code?: string) => countries.findAsync(code, byCode),
      /** Whether the country has provinces, as most have. The countries, which tell it, may not be loaded yet. */
      hasStates: (code?: string | null) => countries.findAsync(code, byCode)?.has_states ?? true,
      findState: async (_country: Id, id?: Id) => states.find(id),
      getStaticPage: (slug: string) =>
        static_pages.get(slug, {}, { forceFetch: true, crudUpdate: true, idKey: 'slug' }),
    }
  },
)
