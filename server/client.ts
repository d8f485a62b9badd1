import { Hono } from 'hono'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { extname, join, posix } from 'node:path'
import { gzipSync } from 'node:zlib'
import { clientSettings, type ClientSettings } from '@contract/client-settings'
import { rangeOf } from './core/range'

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.wasm': 'application/wasm',
  '.mp4': 'video/mp4',
}

interface Asset {
  type: string
  bytes: Uint8Array<ArrayBuffer>
  packed?: Uint8Array<ArrayBuffer>
  /** Changes with the content. Weak, since it is the same for the packed file. */
  tag: string
  headers?: Record<string, string>
}

/** Only the suite's own scripts run, whatever a text contains. No other site can show the suite in a frame. */
const pageHeaders = (page: string, { captchaHost, facebookAppId, googleApiKey }: ClientSettings) => {
  const inline = [...page.matchAll(/<script(?: type="module")?>(.+?)<\/script>/gs)].map(
    ([, code]) => `'sha256-${createHash('sha256').update(code).digest('base64')}'`,
  )
  // These services load more scripts from hosts that cannot be known in advance.
  const outside = captchaHost || facebookAppId || googleApiKey ? ['https:'] : []
  const policy = [
    ['script-src', "'self'", "'wasm-unsafe-eval'", ...inline, ...outside].join(' '),
    "worker-src 'self' blob:",
    "object-src 'self' blob:",
    "base-uri 'self'",
    "frame-ancestors 'self'",
  ]
  return { 'content-security-policy': policy.join('; '), 'x-frame-options': 'SAMEORIGIN' }
}

/** Serves the built client from memory. An address that is no file opens a page of the client. */
export const clientApp = (folder: string, environment: Record<string, string | undefined> = process.env) => {
  const assets = new Map<string, Asset>()

  const load = (path: string): Asset | undefined => {
    const file = join(folder, path)
    if (path.includes('..') || !existsSync(file) || !statSync(file).isFile()) return undefined
    let bytes = new Uint8Array(readFileSync(file))
    let headers: Asset['headers']
    if (path === '/index.html') {
      const settings = JSON.stringify(clientSettings(environment)).replaceAll('<', '\\u003c')
      const page = new TextDecoder().decode(bytes)
      headers = pageHeaders(page, clientSettings(environment))
      bytes = new TextEncoder().encode(
        page.replace(/(<script id="client-settings"[^>]*>)[^<]*/, (_, opening) => opening + settings),
      )
    }
    const type = types[extname(path)] ?? 'application/octet-stream'
    const tag = `W/"${createHash('sha256').update(bytes).digest('base64url').slice(0, 22)}"`
    return {
      type,
      bytes,
      tag,
      headers,
      packed: /^text|json|svg/.test(type) ? new Uint8Array(gzipSync(bytes)) : undefined,
    }
  }

  const find = (path: string) => {
    const held = assets.get(path) ?? load(path)
    if (held) assets.set(path, held)
    return held
  }

  return new Hono().get('/*', http => {
    const path = posix.normalize(http.req.path)
    const page = !extname(path) || http.req.header('accept')?.includes('text/html')
    const asset = find(path) ?? (page ? find('/index.html') : undefined)
    if (!asset) return http.text('Not found', 404)
    // A browser asks again for what may change, such as the tab's icon, but loads it only if it has.
    if (http.req.header('if-none-match') === asset.tag) return http.body(null, 304, { etag: asset.tag })
    const packed = asset.packed && /\bgzip\b/.test(http.req.header('accept-encoding') ?? '')
    // Some browsers play a video only if they can load parts of it.
    const { start, end, partial } = rangeOf(
      asset.type.startsWith('video') ? http.req.header('range') : undefined,
      asset.bytes.length,
    )
    return http.body(packed ? asset.packed! : asset.bytes.subarray(start, end + 1), partial ? 206 : 200, {
      'content-type': asset.type,
      // Only files that the build has named after their content never change.
      'cache-control': /^\/assets\/[^/]+$/.test(path) && !page ? 'public, max-age=31536000, immutable' : 'no-cache',
      'x-content-type-options': 'nosniff',
      etag: asset.tag,
      ...(packed && { 'content-encoding': 'gzip' }),
      ...(partial && { 'content-range': `bytes ${start}-${end}/${asset.bytes.length}` }),
      ...asset.headers,
      vary: 'accept-encoding',
    })
  })
}
