/*
 * Declares the shell's own native plugins and exports each one, or undefined if the installed app
 * does not include it. The other modules of the shell use optional calls or a fallback, so a
 * missing plugin only switches off its own feature. The interface is the single source for the
 * names and the types.
 */
import { Capacitor, registerPlugin } from '@capacitor/core'
import type { BluetoothDevice, Coordinates, UpdateInfo } from '../types'

/**
 * Functions for which there is no official plugin. The project of the phone app may include them; the suite also runs
 * without them.
 */
interface OwnPlugins {
  AppUpdate: {
    getInfo(): Promise<UpdateInfo>
    startImmediateUpdate(): Promise<void>
  }
  /** Reports the phone's position even while another app is in front. */
  BackgroundGeolocation: {
    /**
     * Resolves to the id that removeWatcher needs. The report gets a position or an error, and its
     * reader looks at the error first.
     */
    addWatcher(
      options: {
        backgroundTitle: string
        backgroundMessage: string
        distanceFilter: number
        requestPermissions: boolean
        stale: boolean
      },
      report: (position?: Coordinates, error?: { code?: string; message?: string }) => void,
    ): Promise<string>
    removeWatcher(watcher: { id: string }): Promise<void>
  }
  BackgroundMode: { enable(): Promise<void> }
  BluetoothSerial: {
    isEnabled(): Promise<{ enabled: boolean }>
    list(): Promise<{ devices?: BluetoothDevice[] }>
    discoverUnpaired(): Promise<{ devices?: BluetoothDevice[] }>
    isConnected(): Promise<{ connected: boolean }>
    connect(device: { address: string }): Promise<void>
    disconnect(): Promise<void>
    /** Bytes as Base64. */
    write(sent: { data: string }): Promise<void>
  }
  AndroidPermissions: {
    /**
     * Expects the full Android name, such as android.permission.BLUETOOTH.
     */
    check(asked: { permission: string }): Promise<{ granted: boolean }>
    request(asked: { permissions: string[] }): Promise<void>
  }
  CallDetector: {
    detectCallState(options: { action: 'ACTIVATE' }): Promise<unknown>
    addListener(
      event: 'callStateChange',
      report: (change: { callState: string; callActive: boolean }) => void,
    ): Promise<unknown>
  }
  CallPlacer: { call(options: { number: string; bypassAppChooser: boolean }): Promise<void> }
  /** Sends the error immediately. */
  CrashReporter: { record(error: { message: string; stack?: string }): Promise<void> }
}

/**
 * The name must be the one under which the native project registers the plugin.
 */
const ownPlugin = <Name extends keyof OwnPlugins>(name: Name): OwnPlugins[Name] | undefined => {
  const plugin = registerPlugin<OwnPlugins[Name]>(name)
  // registerPlugin returns an object even if the native part is missing, and its calls would then
  // reject. So availability is asked separately.
  return Capacitor.isPluginAvailable(name) ? plugin : undefined
}

/**
 * These are decided once, when the module loads, and do not change while the app runs.
 */
export const appUpdate = ownPlugin('AppUpdate')
export const backgroundPositions = ownPlugin('BackgroundGeolocation')
export const backgroundMode = ownPlugin('BackgroundMode')
export const bluetoothSerial = ownPlugin('BluetoothSerial')
export const androidPermissions = ownPlugin('AndroidPermissions')
export const callDetector = ownPlugin('CallDetector')
export const callPlacer = ownPlugin('CallPlacer')
export const crashes = ownPlugin('CrashReporter')
