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

/** In degrees. */
export interface Coordinates {
  latitude: number
  longitude: number
}

export interface PositionWatch {
  /** What a phone shows for as long as it reports positions in the background. */
  title: string
  message: string
  /** Metres that it must have moved. */
  distance: number
}

export interface BluetoothDevice {
  name?: string
  address?: string
}

/** A serial line to one device at a time, such as a receipt printer. Whatever fails rejects. */
export interface BluetoothSerial {
  /** Asks the user where he has not allowed it yet. */
  requestPermissions(): Promise<void>
  isEnabled(): Promise<boolean>
  paired(): Promise<BluetoothDevice[] | undefined>
  discoverUnpaired(): Promise<BluetoothDevice[] | undefined>
  isConnected(): Promise<boolean>
  connect(address: string): Promise<void>
  disconnect(): Promise<void>
  write(bytes: Uint8Array): Promise<void>
}

export type CallState = 'started' | 'ended'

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

  /** Where the device is now; rejects without permission, or when that cannot be told within so many milliseconds. */
  position(timeout: number): Promise<Coordinates>
  /** Reports every move, on a phone also those in the background. The result ends the watch. */
  watchPosition(
    options: PositionWatch,
    moved: (position: Coordinates) => void,
    failed: (failure: { code?: string | number; message?: string }) => void,
  ): Promise<() => void>
  locationPermission(): Promise<PermissionState>
  /** Asks the user where nobody has asked him yet. */
  requestLocationPermission(): Promise<PermissionState>

  /** Only of a phone whose shell brings it. */
  bluetooth?: BluetoothSerial

  /** Hands a number to the phone, which may ask with which app to call. */
  placeCall(number: string): Promise<void>
  /** Reports when a call has begun and when it is over, for as long as the client runs. */
  watchCalls(report: (state: CallState) => void): Promise<void>

  /** The page is there: the shell's own splash screen goes, and the status bar takes the page's colours. */
  revealPage(): Promise<void>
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

/** The browser's, until the phone shell puts its own in place before the client starts. */
export const platform: Platform = { ...browser }
