import { version } from '../build'
import type { CallState, Platform } from './types'

/** Browsers update themselves, so most steps of the phone shell do nothing here. */
const nothing = async () => {}

const chooseFiles = (attributes: { accept: string; multiple?: boolean; capture?: string }) =>
  new Promise<File[]>(resolve => {
    const input: HTMLInputElement = document.createElement('input')
    Object.assign(input, { type: 'file', ...attributes })
    input.onchange = () => resolve([...(input.files ?? [])])
    input.oncancel = () => resolve([])
    input.click()
  })

const accurately = { enableHighAccuracy: true, maximumAge: 0 }

const position = (timeout?: number) =>
  new Promise<GeolocationCoordinates>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, { ...accurately, timeout }),
  )

const locationPermission = async () => (await navigator.permissions.query({ name: 'geolocation' })).state

let reportCall: ((state: CallState) => void) | undefined

export const browser: Platform = {
  system: 'web',
  copyText: text => navigator.clipboard.writeText(text),
  async downloadBlob(address) {
    const answer = await fetch(address)
    if (!answer.ok) throw new Error(`${address}: ${answer.status}`)
    return answer.blob()
  },
  pickFiles: (types, { single } = {}) => chooseFiles({ accept: types?.join(',') || '*', multiple: !single }),
  takePhoto: async () => (await chooseFiles({ accept: 'image/*', capture: 'environment' }))[0],
  async saveFile(file, name) {
    const address = URL.createObjectURL(file)
    Object.assign(document.createElement('a'), { href: address, download: name }).click()
    // Some browsers read the address only after the click was handled.
    setTimeout(() => URL.revokeObjectURL(address), 60_000)
  },
  async openFile(file, name) {
    // Must happen before any waiting. Otherwise the browser blocks the window.
    const view = window.open('', '_blank')
    try {
      const content = await file
      if (!view) return false
      view.document.title = name
      // The address stays valid as long as this page, because the window reads it again to save the file.
      view.location.href = URL.createObjectURL(content)
      return true
    } catch (failure) {
      view?.close()
      throw failure
    }
  },

  position,
  async watchPosition(_, moved, failed) {
    const watch = navigator.geolocation.watchPosition(
      ({ coords }) => moved(coords),
      ({ code, message }) => failed({ code, message }),
      accurately,
    )
    return () => navigator.geolocation.clearWatch(watch)
  },
  locationPermission,
  async requestLocationPermission() {
    // The browser asks the user itself when a page needs his position.
    await position().catch(() => {})
    return locationPermission()
  },

  /** A browser cannot make phone calls, so this simulates a call of three seconds. */
  async placeCall() {
    reportCall?.('started')
    setTimeout(() => reportCall?.('ended'), 3000)
  },
  watchCalls: async report => void (reportCall = report),

  revealPage: nothing,
  appVersion: async () => version(),
  updateInfo: async () => ({ available: false }),
  startImmediateUpdate: nothing,
  openAppStore: nothing,
  enableBackgroundMode: nothing,
  watchNetwork: nothing,
  registerPush: nothing,
  onBackButton: () => () => {},
  exitApp: nothing,
}
