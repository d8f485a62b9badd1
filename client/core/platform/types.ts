/** A file that was chosen on the phone. It is uploaded by its path on the device. */
export interface DeviceFile {
  name: string
  path: string
  mimeType: string
  size: number
}

export interface NetworkStatus {
  connected: boolean
  connectionType?: string
}

export interface UpdateInfo {
  available: boolean
  /** The app store allows an immediate update of the running app. */
  immediate?: boolean
}

/** In degrees. */
export interface Coordinates {
  latitude: number
  longitude: number
}

interface PositionWatch {
  /** The notice that a phone shows while it reports positions in the background. */
  title: string
  message: string
  /** The distance in meters after which the next position is reported. */
  distance: number
}

export interface BluetoothDevice {
  name?: string
  address?: string
}

/** A serial connection to one device at a time, such as a receipt printer. All functions reject on failure. */
export interface BluetoothSerial {
  /** Asks the user for permission if he has not given it yet. */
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

/** Everything that differs between the browser and the phone shell. */
export interface Platform {
  system: 'web' | 'android' | 'ios'
  copyText(text: string): Promise<void>
  downloadBlob(address: string): Promise<Blob>
  /** Lets the user choose files of these types. The list is empty if he chooses none. */
  pickFiles(types?: string[], options?: { single?: boolean }): Promise<(File | DeviceFile)[]>
  takePhoto(): Promise<(File | DeviceFile) | undefined>
  /** A browser downloads the file. A phone saves it in the folder "Quorvantis" of its documents. */
  saveFile(file: Blob, name: string): Promise<void>
  /** Resolves false if the browser blocks the window. A phone saves the file instead. */
  openFile(file: Blob | Promise<Blob>, name: string): Promise<boolean>

  /**
   * The position of the device. Rejects without permission, or if there is no result within this number of
   * milliseconds.
   */
  position(timeout: number): Promise<Coordinates>
  /** Reports every movement; on a phone also while the app is in the background. Returns the function that stops it. */
  watchPosition(
    options: PositionWatch,
    moved: (position: Coordinates) => void,
    failed: (failure: { code?: string | number; message?: string }) => void,
  ): Promise<() => void>
  locationPermission(): Promise<PermissionState>
  /** Asks the user if he was not asked before. */
  requestLocationPermission(): Promise<PermissionState>

  /** Only on phones whose shell includes it. */
  bluetooth?: BluetoothSerial

  /** Gives a number to the phone, which may ask which app should make the call. */
  placeCall(number: string): Promise<void>
  /** Reports when a call begins and ends, as long as the client runs. */
  watchCalls(report: (state: CallState) => void): Promise<void>

  /** Called when the page is ready: hides the shell's splash screen and gives the status bar the colors of the page. */
  revealPage(): Promise<void>
  appVersion(): Promise<string>
  updateInfo(): Promise<UpdateInfo>
  startImmediateUpdate(): Promise<void>
  openAppStore(): Promise<void>
  enableBackgroundMode(): Promise<void>
  /** Reports the present status and every change. */
  watchNetwork(report: (status: NetworkStatus) => void): Promise<void>
  registerPush(): Promise<void>
  /** Handles the phone's back button. Returns the function that stops it. */
  onBackButton(pressed: () => void): () => void
  exitApp(): Promise<void>
}
