import { isolatedIn } from '@contract/isolated'
import type { AnyRecord } from '@/core/crud'
import { formatDate, formatDateTime } from '@/core/format'
import { imageUrlToDataUrl } from '@/core/helpers/files'
import { sanitizeHtml } from '@/core/helpers/html'
import { buildHtmlTable } from '@/core/helpers/html-table'
import { loadMessages, locale, localName, textIn, type Locale } from '@/core/i18n'
import { detailOf, type FileEntry } from '@/core/stores/file-manager'
import type { TemplateFamily } from './family'
import { columnKey, extraColumn, readTag } from './tags'

type Tag = ReturnType<typeof readTag>

export interface PrintedTemplate {
  id?: number
  name?: string
  content?: string | null
  files?: FileEntry[] | null
}

/** The pictures of one record by their paths, so that each is loaded only once. */
export type PictureCache = Map<string, string>

/** The value at "items[0].name" or "items.[0].name". Only the record's own properties are read. */
const lookUp = (record: AnyRecord, path: string) =>
  (path.match(/[^.[\]]+/g) ?? []).reduce<any>(
    (found, key) => (found && typeof found === 'object' && Object.hasOwn(found, key) ? found[key] : undefined),
    record,
  )

/** The language in which a template is written. A document is in one language, whoever prints it. */
const languageOf = (body: HTMLElement): Locale => {
  const text = body.cloneNode(true) as HTMLElement
  for (const tag of text.querySelectorAll('span[data-path]')) tag.remove()
  const [arabic, latin] = [/\p{Script=Arabic}/gu, /\p{Script=Latin}/gu].map(
    letters => text.textContent!.match(letters)?.length ?? 0,
  )
  return arabic === latin ? locale.value : arabic > latin ? 'ar' : 'en'
}

const textOf = (value: any, language: Locale): string => {
  if (value === undefined || value === null) return ''
  if (typeof value !== 'object') return String(value)
  return 'name' in value ? textOf(value.name, language) : localName(value, language)
}

/** A missing value has no translation either. */
const shown = (value: unknown, language: Locale, translate?: string) => {
  const text = textOf(value, language)
  return translate && text ? textIn(language, translate + text) : text
}

/** Keeps the currency to the right of an amount in Arabic templates, whatever the language of the page. */
const figuresKept = (text: string) => (/\d/.test(text) ? isolatedIn('ar', text) : text)

const loadPictures = async (tags: Tag[], record: AnyRecord, pictures: PictureCache) => {
  const paths = new Set(tags.filter(({ type, path }) => type === 'file' && path).map(({ path }) => path))
  await Promise.all(
    [...paths].map(async path => {
      const file = (record.files as FileEntry[] | undefined)?.find(({ collection }) => collection === path)
      const address = file && detailOf(file)?.original_url
      if (!address || pictures.has(path)) return
      try {
        pictures.set(path, (await imageUrlToDataUrl(address))!)
      } catch (failure) {
        console.error(`The picture "${path}" could not be read.`, failure)
      }
    }),
  )
}

const tableHtml = async (
  elements: AnyRecord[],
  { options, columnOptions }: Tag,
  family: TemplateFamily,
  language: Locale,
) => {
  const active = options.active_params ?? (options.params ?? []).map(columnKey)
  const extra = active.filter(entry => extraColumn(entry))
  // A column is shown if at least one element has it. It is then in every row.
  const plain = active.filter(
    key => !['index', 'image'].includes(key) && !extraColumn(key) && elements.some(element => key in element),
  )
  const columns = [
    ...(family.rich && active.includes('image') ? ['image'] : []),
    ...(active.includes('index') ? ['index'] : []),
    ...plain,
    ...(family.rich ? extra : []),
  ]
  const valueOf = (element: AnyRecord, column: string) => {
    const own = extraColumn(column)
    return own ? element[own.field]?.[own.id] : element[column]
  }
  const rows = elements.map(element =>
    Object.fromEntries(columns.map(column => [column, valueOf(element, column) ?? null])),
  )
  return buildHtmlTable(rows, {
    header: column => extraColumn(column)?.heading ?? textIn(language, family.heading(column)),
    cell: (row, column) => figuresKept(shown(row[column], language, columnOptions.get(column)?.translate)),
    style: family.rich ? options.style : undefined,
    sources: elements,
  })
}

const formats: Record<string, (value: unknown) => string> = {
  date: value => formatDate(value as string),
  datetime: value => formatDateTime(value as string),
}

const linesOf = (value: unknown, { type, options }: Tag, family: TemplateFamily, language: Locale): string[] => {
  const text = shown(value, language, options.translate)
  if (!text) return ['']
  if (type === 'date' || (family.rich && type === 'datetime')) return [formats[type](options.translate ? text : value)]
  if (!family.rich) return [text]
  return type === family.plainType ? text.split(/\r?\n/) : ['']
}

const mergeTag = async (
  element: Element,
  tag: Tag,
  record: AnyRecord,
  family: TemplateFamily,
  cache: PictureCache,
  language: Locale,
) => {
  if (!tag.path) return
  const page = element.ownerDocument
  const parent = element.parentElement!
  const look = parent.getAttribute('style')
  const holder = (name: string, styled = false) => {
    const made = page.createElement(name)
    if (styled && look) made.setAttribute('style', look)
    return made
  }

  const value = lookUp(record, tag.path)
  if (Array.isArray(value)) {
    if (tag.type === 'table' && value.length) {
      const table = page.createElement('template')
      table.innerHTML = await tableHtml(value, tag, family, language)
      return element.replaceWith(table.content)
    }
    const list = holder('span', family.rich)
    list.textContent = value.map(entry => textOf(entry, language)).join(', ')
    return element.replaceWith(list)
  }

  if (family.rich && tag.type === 'file') {
    const source = cache.get(tag.path)
    if (!source) return element.remove()
    const picture = holder('span')
    const image = page.createElement('img')
    image.className = 'img-fluid'
    image.src = source
    picture.append(image)
    return element.replaceWith(picture)
  }

  const lines = linesOf(value, tag, family, language)
  if (lines.length === 1) {
    const text = holder('span')
    text.textContent = lines[0]
    // Keeps the order of a phone number in an Arabic sentence.
    text.dir = 'auto'
    return element.replaceWith(text)
  }
  for (const line of lines) {
    const paragraph = holder('p', true)
    paragraph.append(line || page.createElement('br'))
    parent.append(paragraph)
  }
  element.remove()
}

/**
 * The template's HTML with the record's values in place of its tags. Tags that cannot be filled do not stop the others.
 */
export const mergeTemplate = async (
  template: PrintedTemplate,
  record: AnyRecord | null | undefined,
  family: TemplateFamily,
  pictures: PictureCache = new Map(),
) => {
  // The HTML is parsed in a separate document, so that nothing in it runs or loads.
  const { body } = new DOMParser().parseFromString(template.content ?? '', 'text/html')
  const tags = [...body.querySelectorAll('span[data-path]')].map(element => ({ element, ...readTag(element, family) }))
  // In print, the numbers of a list are drawn by the style sheet, which gets their type from here.
  for (const { style } of body.querySelectorAll('ol'))
    style.setProperty('--numbering', style.listStyleType || 'decimal')
  if (record) {
    const language = languageOf(body)
    await loadMessages(language, 'apps')
    if (family.rich) await loadPictures(tags, record, pictures)
    for (const { element, ...tag } of tags) {
      await mergeTag(element, tag, record, family, pictures, language).catch(failure => console.error(failure))
    }
  }
  return sanitizeHtml(body.innerHTML)
}
