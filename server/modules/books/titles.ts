import { isolatedIn } from '@contract/isolated'
import arabic from '../../../client/locales/ar/ga.json'
import english from '../../../client/locales/en/ga.json'
import type { Locale } from '../../core/texts'

type KindOf<Key> = Key extends `jet_${infer Kind}` ? Kind : never

/** What kind of event an automatic journal books. The texts of accounting have a title for each kind. */
export type JournalKind = KindOf<keyof typeof english>

interface Titled {
  notes: string | null
  kind: JournalKind | null
  title: { id: number | string; name?: string } | null
}

/** What a journal is about: the notes of a manual one, or the title of an automatic one in the reader's language. */
export const journalNotes = (locale: Locale, { notes, kind, title }: Titled) =>
  kind
    ? { en: english, ar: arabic }[locale][`jet_${kind}`]
        .replace(/(#?):(id|name)/g, (_, sign: string, field: 'id' | 'name') =>
          isolatedIn(locale, sign + (title?.[field] ?? '')),
        )
        .trim()
    : notes
