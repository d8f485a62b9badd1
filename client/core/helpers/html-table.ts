/*
 * Builds an HTML table as text, with pictures embedded as data URLs. Texts from the rows and
 * callbacks are escaped before they enter the markup, and the pictures are read one after another
 * while the rows are written.
 */
import { build } from '../build'
import type { AnyRecord } from '../crud'
import { viewFile } from '../http'
import { blobToDataUrl } from './files'

interface TableOptions {
  header?: (column: string) => unknown
  cell?: (row: AnyRecord, column: string) => unknown
  style?: { header_bg_color?: string; header_text_color?: string }
  /** The records whose pictures appear in the column "image", row by row. */
  sources?: { item?: { files?: { slug?: string }[] | null } | null }[]
}

/**
 * All characters are replaced in one pass, so the ampersand of an inserted entity is not escaped
 * again.
 */
const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }
const escaped = (text: unknown) => String(text ?? '').replace(/[&<>"']/g, character => entities[character])

const picture = async (slug?: string) => {
  if (!slug) return ''
  try {
    const source = await blobToDataUrl(await viewFile(slug), build.isMobile ? 'image/png' : undefined)
    return `<img src="${escaped(source)}" width="40" height="40">`
  } catch (failure) {
    // One unreadable picture leaves its cell empty instead of failing the whole table.
    console.error(`The picture ${slug} could not be read.`, failure)
    return ''
  }
}

/** Rows as the text of an HTML table, for printable templates. The first row contains the names of the columns. */
export const buildHtmlTable = async (rows: AnyRecord[], { header, cell, style, sources }: TableOptions = {}) => {
  const lines = ['<table class="table mb-0">']
  // The first row decides the columns: a key that only later rows have is not shown, and no rows
  // give an empty table.
  const columns = Object.keys(rows[0] ?? {})
  if (rows.length) {
    const background = style?.header_bg_color ? `background-color: ${style.header_bg_color};` : ''
    const color = style?.header_text_color ? `color: ${style.header_text_color};` : ''
    const heads = columns.map(
      key => `<th style="${escaped(`${background} ${color}`)}">${escaped(header?.(key) ?? key)}</th>`,
    )
    lines.push(`<tr>${heads.join('')}</tr>`)
  }
  for (const [index, row] of rows.entries()) {
    const cells: string[] = []
    for (const column of columns) {
      // The names "index" and "image" are reserved: the row's own value and `cell` are ignored for
      // them. Pictures are matched by position, so `sources` must be in the same order as `rows`.
      if (column === 'index') cells.push(String(index + 1))
      else if (column === 'image') cells.push(await picture(sources?.[index]?.item?.files?.[0]?.slug))
      else cells.push(escaped(cell?.(row, column) ?? row[column]))
    }
    lines.push(`<tr>${cells.map(text => `<td>${text}</td>`).join('')}</tr>`)
  }
  return [...lines, '</table>'].join('\n')
}
