import type { DeviceFile } from '../stores/file-manager'
import { browser } from './browser'

export interface NetworkStatus {
  connected: boolean
  connectionType?: string
}

export interface UpdateInfo {
  available: boolean
  /** The store lets the running app be replaced at once. */
  immediate?: boolean
}

/** What differs between the browser and the phone shell. */
export interface Platform {
  system: 'web' | 'android' | 'ios'
  copyText(text: string): Promise<void>
  downloadBlob(address: string): Promise<Blob>
  /** Lets the user choose files of these types; nothing chosen gives an empty list. */
  pickFiles(types?: string[], options?: { single?: boolean }): Promise<(File | DeviceFile)[]>
  takePhoto(): Promise<(File | DeviceFile) | undefined>
  /** The browser downloads the file; a phone writes it into the folder "Quorvantis" of its documents. */
  saveFile(file: Blob, name: string): Promise<void>
  /** Resolves false when the browser allows no window; a phone saves the file. */
  openFile(file: Blob | Promise<Blob>, name: string): Promise<boolean>

  appVersion(): Promise<string>
  updateInfo(): Promise<UpdateInfo>
  startImmediateUpdate(): Promise<void>
  openAppStore(): Promise<void>
  enableBackgroundMode(): Promise<void>
  /** Reports the present status and every later one. */
  watchNetwork(report: (status: NetworkStatus) => void): Promise<void>
  registerPush(): Promise<void>
  /** Hands over the phone's back button; the result gives it back. */
  onBackButton(pressed: () => void): () => void
  exitApp(): Promise<void>
}

export const platform: Platform = browser
