/*
 * Builds and serves the phone app, and opens browser pages that pass for a phone. `playShell` runs
 * inside the page before the app and sets the globals through which Capacitor talks to native
 * code, answering from a small table of plugins. `window.phone` gives tests a hand on the same
 * state. It lives in the page and starts afresh with each load, except for the network, which is
 * kept in session storage. `startPhoneApp` comes first, since its address is what an opened phone
 * loads.
 */
import { serve } from '@hono/node-server'
import { execFileSync } from 'node:child_process'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { inject } from 'vitest'
import { clientApp } from '../server/client'
import { openPage } from './browser'

/** The photo that the camera of the phone takes. */
const photo = {
  path: 'file:///data/cache/%D8%B5%D9%88%D8%B1%D8%A9.png',
  content: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}

declare global {
  interface Window {
    phone: {
      happens(plugin: string, event: string, data: unknown): void
      connect(connected: boolean): void
      /**
       * Holds "Plugin.method" for each promise call and the bare number for each phone call.
       */
      calls: string[]
      /** A receipt printer near the phone, and the bytes that were sent to it. */
      printer: { radioOn: boolean; answers: boolean; printed: number[] }
    }
  }
}

/** Replaces the native part of the phone app inside the page, below the plugins that the app uses. */
const playShell = ({ path, content }: typeof photo) => {
  // The whole function is sent to the page as source text, so it can use nothing from the module
  // around it; the photo comes in as its argument.
  type Call = (options: any) => unknown
  // Filled by `nativeCallback`. Removing a listener is accepted but changes nothing here.
  const listeners: { plugin: string; event: string; report: (data: unknown) => void }[] = []
  const calls: string[] = []
  const happens = (plugin: string, event: string, data: unknown) =>
    listeners.filter(known => known.plugin === plugin && known.event === event).forEach(known => known.report(data))
  // `atob` gives one character per byte, so the character codes are the bytes.
  const bytesOf = (text: string) => Uint8Array.from(atob(text), character => character.charCodeAt(0))

  /** Kept when the app starts again. */
  const isConnected = () => sessionStorage.getItem('connected') !== 'false'
  const connect = (connected: boolean) => {
    // Stored before the event is raised, so a listener that asks for the status gets the new one.
    sessionStorage.setItem('connected', String(connected))
    happens('Network', 'networkStatusChange', { connected })
  }

  const request = async ({ url, method, headers, data, dataType, responseType }: any) => {
    if (!isConnected()) throw new Error('Unable to resolve host')
    // A file comes as base64 and has to become bytes again, or its text would be uploaded.
    const answer = await fetch(url, { method, headers, body: dataType === 'file' ? bytesOf(data) : data })
    const json = answer.headers.get('content-type')?.includes('application/json')
    // A body can be read once, so the bytes are taken from a copy and the answer stays readable
    // below.
    const bytes = new Uint8Array(await answer.clone().arrayBuffer())
    // Used for blobs that were loaded successfully. A failed blob request gives text or JSON, so
    // that the app can read the error.
    const base64 = () => btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
    return {
      status: answer.status,
      headers: Object.fromEntries(answer.headers),
      data: json ? await answer.json() : responseType === 'blob' && answer.ok ? base64() : await answer.text(),
    }
  }

  /** False until the user is asked for his permission. */
  let locates = false
  const printer = { radioOn: false, answers: true, printed: [] as number[] }
  let connected = false
  const plugins: Record<string, Record<string, Call>> = {
    App: { getInfo: () => ({ id: 'com.example.suite', version: '2.4.1' }), exitApp: () => {} },
    BluetoothSerial: {
      isEnabled: () => ({ enabled: printer.radioOn }),
      list: () => ({ devices: [{ name: 'Counter Printer', address: '00:11:22:33:44:55' }] }),
      discoverUnpaired: () => ({}),
      isConnected: () => ({ connected }),
      connect: () => {
        // The assignment is intended: the answer of the printer becomes the state of the
        // connection, and a refusal leaves it false before the error is thrown.
        if (!(connected = printer.answers)) throw new Error('Unable to connect')
      },
      disconnect: () => void (connected = false),
      // The bytes are added to those already sent, so a test sees one stream however the app
      // splits its writes.
      write: ({ data }) => void (printer.printed = [...printer.printed, ...bytesOf(data)]),
    },
    CallDetector: { detectCallState: () => {} },
    CallPlacer: { call: ({ number }) => void calls.push(number) },
    Camera: { takePhoto: () => ({ uri: path, metadata: { format: 'png' } }) },
    CapacitorHttp: { request, get: request },
    Filesystem: { stat: () => ({ size: content.length }), writeFile: () => ({ uri: path }) },
    Geolocation: {
      // Fails until `requestPermissions` has been called, which drives the app to ask the user.
      checkPermissions: () => {
        if (locates) return { location: 'granted' }
        throw new Error('Location services are not enabled')
      },
      requestPermissions: () => {
        locates = true
        return { location: 'granted' }
      },
      getCurrentPosition: () => ({ coords: { latitude: 30, longitude: 31 } }),
      clearWatch: () => {},
    },
    Network: { getStatus: () => ({ connected: isConnected() }) },
    PushNotifications: {
      requestPermissions: () => ({ receive: 'granted' }),
      // Reported in a later turn, after `register` has returned, as the token is an event and not
      // a result.
      register: () => void setTimeout(() => happens('PushNotifications', 'registration', { value: 'phone-token' })),
    },
    SplashScreen: { hide: () => {} },
    StatusBar: { setStyle: () => {}, setBackgroundColor: () => {} },
  }

  // Tells Capacitor which methods exist and how to reach them: "promise" goes through
  // `nativePromise`, "callback" through `nativeCallback`. The three at the end are offered for all
  // plugins, though the table has no functions for them.
  const methodsOf = (plugin: Record<string, Call>) => [
    ...Object.keys(plugin).map(name => ({ name, rtype: 'promise' })),
    { name: 'addListener', rtype: 'callback' },
    { name: 'watchPosition', rtype: 'callback' },
    { name: 'removeListener', rtype: 'promise' },
  ]
  Object.assign(window, {
    androidBridge: {},
    phone: { happens, connect, calls, printer },
    Capacitor: {
      PluginHeaders: Object.entries(plugins).map(([name, plugin]) => ({ name, methods: methodsOf(plugin) })),
      // The page cannot load a `file:` path, so the photo is given as a data address; other
      // addresses pass unchanged.
      convertFileSrc: (address: string) => (address === path ? `data:image/png;base64,${content}` : address),
      nativePromise: async (plugin: string, method: string, options: unknown) => {
        // Noted before it runs, so a call that fails is listed too. A method without a function
        // gives undefined, and an error thrown by a plugin becomes a rejected promise.
        calls.push(`${plugin}.${method}`)
        return plugins[plugin][method]?.(options)
      },
      // `push` returns the new length, which serves as a unique id because nothing is removed.
      // Without an event name the method stands in for it, as with `watchPosition`.
      nativeCallback: async (plugin: string, method: string, { eventName }: any, report: (data: unknown) => void) =>
        String(listeners.push({ plugin, event: eventName ?? method, report })),
    },
  })
}

/** Serves the phone app as the phone does: from another address than that of the server. */
export const startPhoneApp = async () => {
  // Blocks until the build is done and throws if it fails, so no test runs against an older build.
  execFileSync('npm', ['run', '--silent', 'build:mobile', '--', '--logLevel', 'warn', '--bypass-lock'], {
    stdio: 'inherit',
  })
  // The address of the server is known only while the tests run, so it is passed in here and not
  // to the build.
  const { fetch } = clientApp('dist/mobile', {
    API_HOST: inject('suiteAddress'),
    MAP_TILE_HOST: '',
    PUSH_PROJECT: '{}',
  })
  return new Promise<{ address: string; stop: () => void }>(resolve => {
    const server = serve({ fetch, port: 0 }, ({ port }: AddressInfo) =>
      resolve({ address: `http://localhost:${port}`, stop: () => void server.close() }),
    )
  })
}

/** A new phone on which nobody has used the app yet. */
export const openPhone = async (options: Pick<NonNullable<Parameters<typeof openPage>[0]>, 'locale' | 'expected'>) => {
  const page: Page = await openPage({ ...options, known: false })
  await page.setViewportSize({ width: 390, height: 844 })
  // Runs at each page load before the app's own scripts, which look for the native part as they
  // start.
  await page.addInitScript(playShell, photo)
  return page
}
