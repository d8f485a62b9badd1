import type { Endpoint } from './endpoint'
import { mostFiles, readForm } from './form'
import { countEntries, parseJson, readQuery, type Query } from './query'
import { Refusal } from './refusal'

const megabyte = 2 ** 20

/**
 * Largest request in bytes. Where no login is needed, it is a small one. An endpoint asks for more by `largestBody`. Only
 * uploads of files may be larger than a document.
 */
export const bodySizes = { small: 2 ** 16, usual: megabyte, document: 8 * megabyte, upload: 64 * megabyte }

const mostPieces = 250_000

const readBytes = async (request: Request, most: number, refusal: Refusal) => {
  if (Number(request.headers.get('content-length')) > most) throw refusal
  const parts: Uint8Array[] = []
  let size = 0
  const reader = request.body?.getReader()
  for (let part; (part = (await reader?.read())?.value);) {
    if ((size += part.length) > most) throw refusal
    parts.push(part)
    // Others wait while a file comes letter by letter. Programs that write JSON piece by piece stay far below this.
    if (parts.length > mostPieces + size / 50) throw tooMuch()
  }
  return Buffer.concat(parts)
}

const tooMuch = () => new Refusal(413, 'too_much')

type Limits = Pick<Endpoint, 'for' | 'largestBody' | 'longerLists'>

const readAny = async (request: Request, { for: audience, largestBody }: Limits): Promise<Query> => {
  const isForAnyone = audience === 'anyone'
  const usual = isForAnyone ? bodySizes.small : bodySizes.usual
  const takesFiles = largestBody! > bodySizes.document
  const type = request.headers.get('content-type') ?? ''
  try {
    if (type.startsWith('multipart/form-data')) {
      const bytes = await readBytes(request, largestBody ?? usual, new Refusal(413, 'too_large'))
      const fields = readForm(bytes, type, takesFiles && isForAnyone ? mostFiles : undefined)
      const written = fields.reduce((sum, [, value]) => sum + (typeof value === 'string' ? value.length : 0), 0)
      if (written > (takesFiles && isForAnyone ? usual : bodySizes.document)) throw tooMuch()
      return readQuery(fields)
    }
    // Files come as forms. As a text of that size, one request would hold everybody up for seconds.
    const text = String(await readBytes(request, takesFiles ? usual : (largestBody ?? usual), tooMuch()))
    if (type.startsWith('application/x-www-form-urlencoded')) return readQuery(new URLSearchParams(text))
    const body = text.trim() ? parseJson(text) : {}
    return body && typeof body === 'object' ? body : { value: body }
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal(400, 'not_json')
  }
}

export const readBody = async (request: Request, limits: Limits) => {
  const body = await readAny(request, limits)
  countEntries(body, limits.longerLists)
  return body
}

/** How large the body is; of one that comes piece by piece, nobody knows it before. */
export const sizeOf = ({ headers }: Request) =>
  headers.has('transfer-encoding') ? Infinity : Number(headers.get('content-length') ?? 0)
