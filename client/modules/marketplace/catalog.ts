import { slugOf } from '@contract/slugs'
import type { CrudFormField } from '@/components/form/fields'
import type { AnyColumns } from '@/components/list/columns'
import { t } from '@/core/i18n'

/** The columns that brands, categories and slides share. */
export const catalogColumns: AnyColumns = [
  { key: 'id', title: 'shared.id' },
  { key: 'name', title: 'shared.name', strong: true },
  { key: 'published', title: 'shared.published', kind: 'flag' },
]

export const publishedField: CrudFormField<'published'> = {
  key: 'published',
  label: 'shared.published',
  type: 'switch',
  placeholder: 'shared.mark_as_published_to_view_by_public',
  defaultValue: false,
  grid: 12,
}

const slugExample = (name: unknown) => {
  const slug = slugOf(String(name ?? ''))
  return slug ? `${t('shared.example')}: ${slug}` : t('ecom.enter_product_url_slug')
}

/** While the field is empty, it shows the slug that the server will make. */
export const slugField = (name: unknown, more?: Partial<CrudFormField<'slug'>>): CrudFormField<'slug'> => ({
  key: 'slug',
  label: `${t('shared.slug')} (${t('shared.auto_filled')})`,
  dir: 'ltr',
  placeholder: slugExample(name),
  grid: 12,
  ...more,
})

export const savingLabels: [string, string] = ['shared.create', 'shared.edit']

/** Pictures are uploaded before the form is saved, so the record is saved with their ids. */
export const idsOfFiles = <Values extends { files: { id: number }[] }>({ files, ...values }: Values) => ({
  ...values,
  files_ids: files.map(({ id }) => id),
})
