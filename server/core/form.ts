import { mostFields } from './query'
import { Refusal } from './refusal'
import { SentFile } from './sent-file'

export const mostFiles = 1000
const longestHead = 2000

const attribute = (name: string) => new RegExp(`;\\s*${name}="([^"]*)"`, 'i')
const [fieldName, fileName] = ['name', 'filename'].map(attribute)

/** Quotes and line ends in names are written as "%22" and so on. */
const nameIn = (disposition: string, pattern: RegExp) =>
  pattern.exec(disposition)?.[1].replace(/%(22|0D|0A)/gi, (_, code) => String.fromCharCode(parseInt(code, 16)))

/**
 * The fields and files of a form. The standard reader needs most of a second for 60 MB and seconds for thousands of files,
 * and everybody waits meanwhile.
 */
export const readForm = (bytes: Buffer<ArrayBuffer>, contentType: string, mostParts = mostFields) => {
  const [, quoted, plain] = /;\s*boundary=(?:"([^"]{1,70})"|([^\s";]{1,70}))/i.exec(contentType) ?? []
  const mark = Buffer.from(`\r\n--${quoted ?? plain}`)
  const fields: [string, string | SentFile][] = []
  let files = 0
  // The first mark may stand at the very beginning.
  const opening = mark.subarray(2)
  let at = bytes.indexOf(opening) + opening.length
  if (at < opening.length) throw new Refusal(400, 'not_json')
  while (bytes.toString('latin1', at, at + 2) !== '--') {
    const headLength = bytes.subarray(at, at + longestHead).indexOf('\r\n\r\n')
    if (headLength < 0 && at + longestHead < bytes.length) throw new Refusal(413, 'too_much')
    const head = bytes.toString('utf8', at, at + headLength)
    const disposition = /^content-disposition:[^\r\n]*/im.exec(head)?.[0] ?? ''
    const start = at + headLength + 4
    const end = bytes.indexOf(mark, start)
    const name = nameIn(disposition, fieldName)
    if (headLength < 0 || end < 0 || name === undefined) throw new Refusal(400, 'not_json')
    const content = bytes.subarray(start, end)
    const ofFile = nameIn(disposition, fileName)
    fields.push([name, ofFile === undefined ? String(content) : new SentFile(ofFile, content)])
    if (ofFile !== undefined) files++
    if (fields.length > mostParts || files > mostFiles) throw new Refusal(413, 'too_much')
    at = end + mark.length
  }
  return fields
}
