import { Capacitor, registerPlugin } from '@capacitor/core'
import type { Coordinates, UpdateInfo } from '../index'

/** What no official plugin offers. The shell's project may bring these; the suite runs without them. */
interface OwnPlugins {
  AppUpdate: {
    getInfo(): Promise<UpdateInfo>
    startImmediateUpdate(): Promise<void>
  }
  /** Reports where the phone is also while another app is in front. */
  BackgroundGeolocation: {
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
  /** Sends the error at once. */
  CrashReporter: { record(error: { message: string; stack?: string }): Promise<void> }
}

const ownPlugin = <Name extends keyof OwnPlugins>(name: Name): OwnPlugins[Name] | undefined => {
  const plugin = registerPlugin<OwnPlugins[Name]>(name)
  return Capacitor.isPluginAvailable(name) ? plugin : undefined
}

export const appUpdate = ownPlugin('AppUpdate')
export const backgroundPositions = ownPlugin('BackgroundGeolocation')
export const backgroundMode = ownPlugin('BackgroundMode')
export const crashes = ownPlugin('CrashReporter')
