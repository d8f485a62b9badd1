import type { TemplateFamily } from './family'

export interface VariableOptions {
  /** Used instead of the usual label. */
  label?: string
  /** The value is translated. Its message key is this text followed by the value. */
  translate?: string
  /**
   * The possible columns of a table: a key, `key|{options}`, or `heading~~~field~~~id` for the tenant's own columns.
   */
  params?: string[]
  /** The keys of the visible columns, in their order. */
  active_params?: string[]
  /** Set if the colors can be chosen. */
  style?: { header_bg_color?: string; header_text_color?: string }
}

/** A value that a template can show: its path in the printed record, and its format. */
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

/** Reads a text such as `customer.birthday~~date`, with path, type and options. */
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

/** The placeholder as it is stored in templates, followed by a blank. */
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

/** Reads a column of the tenant. Undefined for the usual columns. */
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

/** Copies an element for each of its lines. Each copy keeps the markup around its line. */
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
 * Makes a separate paragraph with the same look for every line of a paragraph. An empty line keeps the break that gives
 * it its height, so a second run changes nothing.
 */
export const separateParagraphs = (html: string) => {
  const { body } = documentOf(html)
  let changed = false
  for (const paragraph of [...body.querySelectorAll('p')]) {
    const lines = linesOf(paragraph)
    // There is no line after the last break of a paragraph.
    if (!holdsSomething(lines.at(-1)!)) lines.pop()
    if (lines.length < 2) continue
    for (const line of lines) if (!holdsSomething(line)) line.replaceChildren(body.ownerDocument.createElement('br'))
    paragraph.replaceWith(...lines)
    changed = true
  }
  return changed ? body.innerHTML : html
}
