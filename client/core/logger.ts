import { apiClient } from './http'

interface ClientLogEntry {
  type: 'description' | 'error'
  content: string
}

const sendingPause = 5000
const secretName = '(?:authorization|token|password|secret|private_key)[\\w-]{0,40}'
const secretKey = new RegExp(secretName, 'i')
/**
 * A name, a colon or equals sign, and a value. The value may be quoted, quoted within another text, or without quotes.
 */
const namedSecret = new RegExp(
  `(${secretName}\\\\*["']?\\s*[:=]\\s*)(\\\\+"[^"]*"|"(?:[^"\\\\]|\\\\.)*"|'[^']*'|(?:Bearer\\s+)?[^\\s&,;}"'\\\\]+)`,
  'gi',
)

/** Removes secrets, so that nobody can log in with data from the log. */
export const maskSecrets = (text: string) =>
  text
    .replace(namedSecret, '$1***')
    .replace(/\b(Bearer\s+)[^\s"'\\,;]+/gi, '$1***')
    .replace(/(\/password-reset\/)[^/\s?"'\\]+/gi, '$1***')

const readable = (key: string, value: unknown) => {
  if (secretKey.test(key)) return '***'
  return value instanceof Error ? (value.stack ?? String(value)) : value
}

const textOf = (value: unknown) => {
  if (typeof value === 'string') return value
  try {
    return JSON.stringify(value, readable) ?? 'undefined'
  } catch {
    return String(value)
  }
}

const describeBrowser = () => ({
  timeOpened: new Date().toISOString(),
  timezone: new Date().getTimezoneOffset() / 60,
  host: location.host,
  page: location.pathname,
  referrer: document.referrer,
  previousSites: history.length,
  browserName: navigator.appName,
  browserEngine: navigator.product,
  browserVersion1a: navigator.appVersion,
  browserVersion1b: navigator.userAgent,
  browserLanguage: navigator.language,
  browserOnline: navigator.onLine,
  browserPlatform: navigator.platform,
  javaEnabled: (navigator as Navigator & { javaEnabled?: () => boolean }).javaEnabled?.() ?? false,
  dataCookiesEnabled: navigator.cookieEnabled,
  sizeScreenW: screen.width,
  sizeScreenH: screen.height,
  sizeInW: innerWidth,
  sizeInH: innerHeight,
  sizeAvailW: screen.availWidth,
  sizeAvailH: screen.availHeight,
  scrColorDepth: screen.colorDepth,
  scrPixelDepth: screen.pixelDepth,
})

const toBase64 = (text: string) =>
  btoa(Array.from(new TextEncoder().encode(text), byte => String.fromCharCode(byte)).join(''))

/** The first entry describes the browser. It is sent with every batch. */
const consoleMessages: ClientLogEntry[] = [{ type: 'description', content: '' }]
let sendTimer: ReturnType<typeof setTimeout> | undefined

const send = () => {
  if (!localStorage.getItem('qv_tenant_key')) return
  const data = toBase64(consoleMessages.map(({ content }) => content).join('\n'))
  consoleMessages.length = 1
  // A failure must not appear in the console. Otherwise the log would endlessly log itself.
  apiClient.post('client-logs', { data }).catch(() => {})
}

const collect = (value: unknown) => {
  try {
    const content = maskSecrets(`[${new Date()}] ${location.pathname}\n${textOf(value)}`)
    consoleMessages.push({ type: 'error', content })
    clearTimeout(sendTimer)
    sendTimer = setTimeout(send, sendingPause)
  } catch {
    // Errors of the log must not affect code that writes to the console.
  }
}

const harmless = ['ResizeObserver loop limit exceeded', 'ResizeObserver loop completed with undelivered notifications.']

/** What the phone shell does with an uncaught error. It is set when the shell starts. */
export const crashReporter: { report?: (error: Error) => void | Promise<void> } = {}

const reportCrash = async (error: Error) => crashReporter.report?.(error)

const collectUncaught = ({ message, filename, lineno, colno, error }: ErrorEvent) => {
  if (harmless.includes(message)) return
  const stack = error?.stack ? `\n${error.stack}` : ''
  collect(JSON.stringify(error?.message) ?? 'undefined')
  collect(`${message} ${filename}:${lineno}:${colno}${stack}`)
  if (error) reportCrash(error).catch(() => {})
}

const collectCalls = (operation: 'error' | 'trace') => {
  const original = console[operation]
  console[operation] = (...values: unknown[]) => {
    collect(values)
    original.apply(console, values)
  }
}

const printInitDetails = () => {
  consoleMessages[0].content = maskSecrets(JSON.stringify(describeBrowser()))
}

const init = () => {
  window.addEventListener('error', collectUncaught)
  collectCalls('error')
  collectCalls('trace')
  printInitDetails()
}

export const useClientLogger = () => ({ init, consoleMessages, printInitDetails })
