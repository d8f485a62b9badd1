import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'

// Plain JavaScript, because the server's reader of spreadsheets is not compiled.

/** What a cell holds whose formula has no result. */
const noResult = '#VALUE!'

const errors = [noResult, '#N/A', '#REF!', '#DIV/0!', '#NAME?', '#NULL!', '#NUM!']

/** Whether a cell holds an error in place of a value. It may also have been copied as a text. */
export const isCellError = cell => typeof cell === 'string' && errors.includes(cell.trim().toUpperCase())

/**
 * Turns the cells of a sheet's XML that have no result into texts: those with an error, and formulas that no program has
 * worked out yet.
 */
const withTexts = xml => {
  if (!/<(\w+:)?f[\s>/]|\st=["']e["']/.test(xml)) return undefined
  const parts = []
  let [last, cell] = [0, undefined]
  for (const tag of xml.matchAll(/<(\/?)(\w+:)?([cfv])(?=[\s/>])([^<>]*)>/g)) {
    const [all, closing, space = '', name, attributes] = tag
    if (name !== 'c') {
      if (cell && !closing) cell[name] = true
    } else if (!closing) {
      cell = attributes.endsWith('/') ? undefined : { start: tag.index, attributes }
    } else if (cell) {
      const type = /\st=["'](\w+)["']/
      if (cell.attributes.match(type)?.[1] === 'e' || (cell.f && !cell.v)) {
        const others = cell.attributes.replace(type, '')
        parts.push(
          xml.slice(last, cell.start),
          `<${space}c${others} t="str"><${space}v>${noResult}</${space}v></${space}c>`,
        )
        last = tag.index + all.length
      }
      cell = undefined
    }
  }
  return parts.length ? [...parts, xml.slice(last)].join('') : undefined
}

/**
 * A reader takes a cell with an error for an empty one, and nobody would hear of it. In the returned .xlsx file these
 * cells are texts for which `isCellError` is true.
 */
export const tellingErrors = file => {
  const files = unzipSync(file, { filter: ({ name }) => /\.(xml|rels)$/i.test(name) })
  for (const name of Object.keys(files).filter(name => /worksheets\/[^/]+\.xml$/i.test(name))) {
    const xml = withTexts(strFromU8(files[name]))
    if (xml) files[name] = strToU8(xml)
  }
  return zipSync(files, { level: 0 })
}
