/*
 * Implements the platform's functions with Capacitor plugins and the shell's own ones. enterShell
 * copies this object over the browser's functions, so whatever is left out here, such as
 * pickFiles, stays as in the browser. Optional plugins lead to a step that does nothing or to a
 * neutral answer.
 */
import { App } from '@capacitor/app'
import { Camera, CameraErrorCode } from '@capacitor/camera'
import { Clipboard } from '@capacitor/clipboard'
import { Capacitor, CapacitorHttp } from '@capacitor/core'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { Network } from '@capacitor/network'
import { SplashScreen } from '@capacitor/splash-screen'
import { StatusBar, Style } from '@capacitor/status-bar'
import { settings } from '../../build'
import { base64Of } from '../../helpers/base64'
import { registerPushNotifications } from '../../push/phone'
import type { Platform } from '../types'
import { bluetooth } from './bluetooth'
import { calls } from './calls'
import { blobOf } from './http'
import { appUpdate, backgroundMode } from './own-plugins'
import { position } from './position'

/**
 * Everything but iOS counts as Android.
 */
const system = Capacitor.getPlatform() === 'ios' ? 'ios' : 'android'

const photoOptions = { targetWidth: 1024, targetHeight: 1024, saveToGallery: true, includeMetadata: true }

const saveFile = async (file: Blob, name: string) => {
  await Filesystem.writeFile({
    path: `Quorvantis/${name}`,
    data: await base64Of(file),
    directory: Directory.Documents,
    recursive: true,
  })
}

const storePage = async () =>
  system === 'ios' ? settings.appStoreUrl : `https://play.google.com/store/apps/details?id=${(await App.getInfo()).id}`

/** The functions of the phone shell. Files are chosen as in a browser, because the shell's web view supports that. */
export const shell: Omit<Platform, 'pickFiles'> = {
  system,
  copyText: text => Clipboard.write({ string: text }),
  async downloadBlob(address) {
    // The blob type is needed because blobOf decodes Base64. A complete address keeps its own
    // host; a relative one gets the API host, or the page's origin if none is set.
    const answer = await CapacitorHttp.get({
      url: new URL(address, settings.apiHost || location.origin).href,
      responseType: 'blob',
    })
    if (answer.status !== 200) throw new Error(`${address}: ${answer.status}`)
    return blobOf(answer)
  },
  async takePhoto() {
    try {
      const { uri = '', metadata } = await Camera.takePhoto(photoOptions)
      // The size that a DeviceFile needs is read from the stored file. With the format png, the
      // name becomes upload-picture.png and the type image/png.
      const { size } = await Filesystem.stat({ path: uri })
      const format = metadata?.format ?? 'jpeg'
      return { name: `upload-picture.${format}`, path: uri, size, mimeType: `image/${format}` }
    } catch (failure) {
      // Cancelling is no failure: the function then ends without a value, which callers must
      // expect.
      if ((failure as { code?: string }).code !== CameraErrorCode.TakePhotoCancelled) throw failure
    }
  },
  saveFile,
  async openFile(file, name) {
    // The file may still be loading. If that or the saving fails, the promise rejects; it never
    // resolves to false here.
    await saveFile(await file, name)
    return true
  },

  ...position,
  ...calls,
  bluetooth,

  async revealPage() {
    // Waits for all three whatever their outcome, so a failing status bar neither keeps the splash
    // screen up nor rejects.
    await Promise.allSettled([
      StatusBar.setStyle({ style: Style.Light }),
      StatusBar.setBackgroundColor({ color: '#ffffff' }),
      SplashScreen.hide(),
    ])
  },
  appVersion: async () => (await App.getInfo()).version,
  // The fallback covers a missing plugin only. If getInfo rejects, the caller gets that failure.
  updateInfo: async () => appUpdate?.getInfo() ?? { available: false },
  startImmediateUpdate: async () => appUpdate?.startImmediateUpdate(),
  async openAppStore() {
    const address = await storePage()
    if (address) window.open(address, '_blank')
  },
  enableBackgroundMode: async () => backgroundMode?.enable(),
  async watchNetwork(report) {
    // The listener tells only changes, so the present status is reported first.
    report(await Network.getStatus())
    await Network.addListener('networkStatusChange', status => {
      console.info('Network status changed', status)
      report(status)
    })
  },
  registerPush: registerPushNotifications,
  onBackButton(pressed) {
    // The handle comes later as a promise. So the returned function can be called at once and
    // removes the listener as soon as it exists.
    const listener = App.addListener('backButton', pressed)
    return () => void listener.then(({ remove }) => remove())
  },
  exitApp: () => App.exitApp(),
}
