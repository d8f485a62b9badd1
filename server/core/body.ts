import type { Endpoint } from './endpoint'
import { countEntries, mostFields, parseJson, readQuery, type Query } from './query'
import { Refusal } from './refusal'

const megabyte = 2 ** 20

/**
 * Largest request in bytes. An endpoint asks for more by `largestBody`. Only uploads of files may be larger than a
 * document.
 */
export const bodySizes = { usual: megabyte, document: 8 * megabyte, upload: 64 * megabyte }

const readBytes = async (request: Request, most: number, refusal: Refusal) => {
  if (Number(request.headers.get('content-length')) > most) throw refusal
  const parts: Uint8Array[] = []
  let size = 0
  const reader = request.body?.getReader()
  for (let part; (part = (await reader?.read())?.value);) {
    if ((size += part.length) > most) throw refusal
    parts.push(part)
  }
  return Buffer.concat(parts)
}

const tooMuch = () => new Refusal(413, 'too_much')

/** Counts the fields before they are parsed, because parsing a million of them would take long. */
const countParts = (bytes: Buffer, type: string) => {
  const mark = Buffer.from(`--${/boundary="?([^";]{1,70})/i.exec(type)?.[1] ?? ''}`)
  let parts = 0
  for (let at = bytes.indexOf(mark); at >= 0; at = bytes.indexOf(mark, at + mark.length))
    if (++parts > mostFields) throw tooMuch()
}

const readForm = async (bytes: Buffer<ArrayBuffer>, type: string) => {
  countParts(bytes, type)
  const fields = [...(await new Response(bytes, { headers: { 'content-type': type } }).formData())]
  const written = fields.reduce((sum, [, value]) => sum + (typeof value === 'string' ? value.length : 0), 0)
  if (written > bodySizes.document) throw tooMuch()
  return readQuery(fields)
}

const readAny = async (request: Request, largestBody: number): Promise<Query> => {
  const type = request.headers.get('content-type') ?? ''
  try {
    if (type.startsWith('multipart/form-data'))
      return await readForm(await readBytes(request, largestBody, new Refusal(413, 'too_large')), type)
    // Files come as forms. As a text of that size, one request would hold everybody up for seconds.
    const longest = largestBody > bodySizes.document ? bodySizes.usual : largestBody
    const text = String(await readBytes(request, longest, tooMuch()))
    if (type.startsWith('application/x-www-form-urlencoded')) return readQuery(new URLSearchParams(text))
    const body = text.trim() ? parseJson(text) : {}
    return body && typeof body === 'object' ? body : { value: body }
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal(400, 'not_json')
  }
}

export const readBody = async (
  request: Request,
  { largestBody = bodySizes.usual, longerLists }: Pick<Endpoint, 'largestBody' | 'longerLists'>,
) => {
  const body = await readAny(request, largestBody)
  countEntries(body, longerLists)
  return body
}

/** Whether the request is, or could be, so large that the server should read it only after letting the caller in. */
export const mayBeLarge = ({ headers }: Request, { largestBody = 0 }: Endpoint) =>
  largestBody > bodySizes.usual && !(Number(headers.get('content-length') ?? Infinity) <= bodySizes.usual)
