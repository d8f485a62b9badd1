import type { TemplateFamily } from './family'

export interface VariableOptions {
  /** In place of the usual label. */
  label?: string
  /** The value is shown as the message of this key and the value. */
  translate?: string
  /** Columns that a table can show: a key, `key|{options}`, or `heading~~~field~~~id` for a column of a tenant's own. */
  params?: string[]
  /** Keys of the columns shown, in their order. */
  active_params?: string[]
  /** Present where the colours can be chosen. */
  style?: { header_bg_color?: string; header_text_color?: string }
}

/** A value that a template may show: the place in the printed record, and how it is written. */
export interface TemplateVariable {
  path: string
  datatype?: string
  options?: VariableOptions
}

const parsed = (text: string | undefined): VariableOptions | undefined => {
  try {
    const options = JSON.parse(text ?? '')
    return options && typeof options === 'object' ? options : undefined
  } catch {
    return undefined
  }
}

/** `customer.birthday~~date`: path, type and options in one text. */
export const readVariable = (variable: TemplateVariable | string): TemplateVariable => {
  if (typeof variable !== 'string') return variable
  const [path, datatype, ...options] = variable.split('~~')
  return { path, datatype: datatype || undefined, options: parsed(options.join('~~')) }
}

export const encodeOptions = (options: VariableOptions = {}) => btoa(encodeURIComponent(JSON.stringify(options)))

export const decodeOptions = (text: string | null | undefined) => {
  try {
    return text ? parsed(decodeURIComponent(atob(text))) : undefined
  } catch {
    return undefined
  }
}

export const labelOf = ({ path, options }: TemplateVariable, family: TemplateFamily) =>
  options?.label || family.variableLabel(path)

const documentOf = (html: string) => new DOMParser().parseFromString(html, 'text/html')

/** The placeholder as templates store it, with the blank that follows it. */
export const tagHtml = (variable: TemplateVariable, family: TemplateFamily) => {
  const tag = documentOf('').createElement('span')
  tag.className = `${family.tagClass} tmce-ac-tag mceNonEditable`
  tag.setAttribute(family.typeAttribute, variable.datatype ?? family.plainType)
  tag.setAttribute('data-path', variable.path)
  tag.setAttribute('data-options', encodeOptions(variable.options))
  tag.setAttribute('readonly', '')
  tag.textContent = labelOf(variable, family)
  return `${tag.outerHTML} `
}

export const columnKey = (entry: string) => entry.split('|', 1)[0]

/** A column of a tenant's own; nothing for the usual ones. */
export const extraColumn = (entry: string) => {
  const [heading, field, id] = entry.split('~~~')
  return field === undefined ? undefined : { heading, field, id }
}

export const readTag = (tag: Element, family: TemplateFamily) => {
  const options = decodeOptions(tag.getAttribute('data-options')) ?? {}
  const columns = (Array.isArray(options.params) ? options.params : [])
    .map(String)
    .filter(entry => entry.includes('|') && !extraColumn(entry))
  return {
    path: tag.getAttribute('data-path') ?? '',
    type: tag.getAttribute(family.typeAttribute) ?? family.plainType,
    options,
    columnOptions: new Map(
      columns.map(entry => [columnKey(entry), parsed(entry.slice(entry.indexOf('|') + 1)) ?? {}] as const),
    ),
  }
}

const holdsSomething = (part: Element) => Boolean(part.textContent!.trim() || part.querySelector('br, img, table, hr'))

/** The element once for every line in it, each with the markup around that line. */
const linesOf = (element: Element): Element[] => {
  const lines = [element.cloneNode() as Element]
  for (const child of element.childNodes) {
    if (child.nodeName === 'BR') lines.push(element.cloneNode() as Element)
    else if (child instanceof Element && child.querySelector('br')) {
      const [first, ...others] = linesOf(child)
      lines.at(-1)!.append(first)
      for (const other of others) {
        lines.push(element.cloneNode() as Element)
        lines.at(-1)!.append(other)
      }
    } else lines.at(-1)!.append(child.cloneNode(true))
  }
  return lines
}

/**
 * Every line of a paragraph becomes a paragraph with the same look. An empty line keeps the break that gives it its
 * height, so a text that has been written this way stays as it is.
 */
export const separateParagraphs = (html: string) => {
  const { body } = documentOf(html)
  let changed = false
  for (const paragraph of [...body.querySelectorAll('p')]) {
    const lines = linesOf(paragraph)
    // After its last break a paragraph has no further line.
    if (!holdsSomething(lines.at(-1)!)) lines.pop()
    if (lines.length < 2) continue
    for (const line of lines) if (!holdsSomething(line)) line.replaceChildren(body.ownerDocument.createElement('br'))
    paragraph.replaceWith(...lines)
    changed = true
  }
  return changed ? body.innerHTML : html
}
