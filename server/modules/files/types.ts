const signatures: [RegExp, string][] = [
  [/^\x89PNG\r\n\x1a\n/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8[79]a/, 'image/gif'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
  [/^.{4}ftypavi[fs]/s, 'image/avif'],
  [/^.{4}ftyp(hei|mif1|msf1)/s, 'image/heic'],
  [/^%PDF-/, 'application/pdf'],
  [/^ID3|^\xff[\xf2\xf3\xfa\xfb]/, 'audio/mpeg'],
  [/^RIFF.{4}WAVE/s, 'audio/wav'],
  [/^OggS/, 'audio/ogg'],
  [/^.{4}ftypM4A/s, 'audio/mp4'],
  [/^.{4}ftyp/s, 'video/mp4'],
  [/^\x1a\x45\xdf\xa3/, 'video/webm'],
]

const officeFiles = new Map<string, [RegExp, string]>([
  ['docx', [/^PK\x03\x04/, 'application/vnd.openxmlformats-officedocument.wordprocessingml.document']],
  ['xlsx', [/^PK\x03\x04/, 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet']],
  ['pptx', [/^PK\x03\x04/, 'application/vnd.openxmlformats-officedocument.presentationml.presentation']],
  ['doc', [/^\xd0\xcf\x11\xe0/, 'application/msword']],
  ['xls', [/^\xd0\xcf\x11\xe0/, 'application/vnd.ms-excel']],
  ['ppt', [/^\xd0\xcf\x11\xe0/, 'application/vnd.ms-powerpoint']],
])

export const unknownType = 'application/octet-stream'

const texts = new Map([
  ['txt', 'text/plain'],
  ['csv', 'text/csv'],
])
/** Control characters that a text file never contains. */
const control = /[\x00-\x08\x0e-\x1a\x1c-\x1f\x7f]/

/**
 * Finds the type by the content. The name only distinguishes between office files and between texts. Their content
 * looks alike, and browsers never show them directly.
 */
export const typeOf = (bytes: Uint8Array, name: string) => {
  const head = Buffer.from(bytes.subarray(0, 16)).toString('latin1')
  const known = signatures.find(([signature]) => signature.test(head))
  if (known) return known[1]
  const ending = name.split('.').at(-1)!.toLowerCase()
  const [signature, type] = officeFiles.get(ending) ?? []
  if (signature?.test(head)) return type!
  const text = texts.get(ending)
  return text && !control.test(Buffer.from(bytes).toString('latin1')) ? text : unknownType
}

const harmlessEndings =
  /\.(pdf|docx?|xlsx?|pptx?|txt|csv|png|jpe?g|jfif|gif|webp|avif|hei[cf]|mp3|m4a|wav|og[ag]|opus|mp4|m4v|mov|3gp|webm)$/i

/** The name under which others save a stranger's file. As "cv.hta", one that begins like a PDF would run as a program. */
export const harmlessName = (name: string, type: string) =>
  harmlessEndings.test(name) ? name : `${name}.${type.split('/')[1]}`

/** Whether a type is in the list of a form. Lists use the first of these names for the second type too. */
export const isOneOf = (type: string, kinds: string[]) =>
  kinds.some(kind => kind.trim().replace('image/jpg', 'image/jpeg') === type)

/** Types that a browser can show without running anything in them. */
export const isShownInline = (type: string) => /^(image|audio|video)\/|^application\/pdf$/.test(type)
