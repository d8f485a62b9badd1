import { version } from '../build'
import type { Platform } from './index'

/** A browser keeps itself up to date and tells pages apart by itself, so most of the shell's steps are nothing here. */
const nothing = async () => {}

const chooseFiles = (attributes: { accept: string; multiple?: boolean; capture?: string }) =>
  new Promise<File[]>(resolve => {
    const input: HTMLInputElement = document.createElement('input')
    Object.assign(input, { type: 'file', ...attributes })
    input.onchange = () => resolve([...(input.files ?? [])])
    input.oncancel = () => resolve([])
    input.click()
  })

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
