import type { LocalText } from '../../core/columns'
import type { Context } from '../../core/context'
import { asObject, asText } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'

type Named = { name: LocalText }

/** For records that have a name in each language: the name in the caller's language, and both names for the form. */
export const translatedName = {
  name: ({ locale }: Context, rows: Named[]) => rows.map(({ name }) => name[locale]),
  translations: (_: Context, rows: Named[]) =>
    rows.map(({ name }) => ({ ar: { name: name.ar }, en: { name: name.en } })),
}

/** For the resource of such records. Their forms send `translations`. */
export const readsTranslatedName = {
  complete({ body }: Context, values: Partial<Named>, before?: Named) {
    if (before && body.translations === undefined) return
    const given = asObject(body.translations)
    const [ar, en] = [given.ar, given.en].map(entry => asText(entry?.name))
    values.name = { ar, en }
  },
  check: (_context: Context, { name }: Partial<Named>): FieldErrors | undefined =>
    name && !(name.ar && name.en) ? { [name.ar ? 'english_name' : 'arabic_name']: 'required' } : undefined,
}
