import type { MiddlewareHandler } from 'hono'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

/** Smaller answers fit into one packet anyway. */
const leastBytes = 1024
const pack = promisify(gzip)

/** Lists of records become some fifteen times smaller. A low level is almost as good for them, and three times as fast. */
export const packJson: MiddlewareHandler = async (http, next) => {
  await next()
  const { headers, status } = http.res
  if (headers.get('content-type') !== 'application/json' || !(Number(headers.get('content-length')) >= leastBytes))
    return
  headers.append('vary', 'accept-encoding')
  if (!/\bgzip\b/.test(http.req.header('accept-encoding') ?? '')) return
  const packed = await pack(await http.res.arrayBuffer(), { level: 3 })
  http.res = undefined
  http.res = new Response(new Uint8Array(packed), { status, headers })
  http.res.headers.set('content-encoding', 'gzip')
  http.res.headers.set('content-length', String(packed.length))
}
