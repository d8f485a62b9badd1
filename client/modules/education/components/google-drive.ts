/*
 * Builds Google's file picker for images in Drive. The API client loads first, then the identity
 * library, then the picker module, and after that the access token is read from the settings
 * store. Without a token the caller gets undefined, otherwise a picker that it must still make
 * visible. Chosen files come back through the callback.
 */
import { settings } from '@/core/build'
import { loadScript } from '@/core/helpers/page'
import { useSettingsStore } from '@/core/stores/settings'

// The functions of Google's libraries that the file picker uses.

export interface DriveDocument {
  id: string
  name: string
  url: string
  mimeType?: string
}

interface Picked {
  action: string
  docs: DriveDocument[]
}

interface Builder {
  addView(view: unknown): Builder
  enableFeature(feature: unknown): Builder
  setDeveloperKey(key: string): Builder
  setOAuthToken(token: string): Builder
  setCallback(callback: (picked: Picked) => void): Builder
  build(): Picker
}

export interface Picker {
  setVisible(visible: boolean): void
}

interface Libraries {
  gapi: {
    load(modules: string, ready: () => void): void
    client: { init(given: { apiKey: string }): Promise<void>; load(address: string): Promise<void> }
  }
  google: {
    accounts: { oauth2: { initTokenClient(given: object): unknown } }
    picker: {
      PickerBuilder: new () => Builder
      DocsView: new () => { setMimeTypes(types: string): unknown }
      DocsUploadView: new () => unknown
      Feature: { MULTISELECT_ENABLED: unknown }
    }
  }
}

/**
 * Google's scripts put these objects on the window, so read them only after the scripts have
 * loaded.
 */
const libraries = () => window as unknown as Libraries

/**
 * Turns the callbacks of `loadScript` into a promise, so that a failure reaches `once`.
 */
const scriptAt = (address: string) =>
  new Promise<void>((resolve, reject) =>
    loadScript(address, { async: true, onError: () => reject(new Error(`${address} cannot be reached`)) }, resolve),
  )

/**
 * Each library is loaded at the first click and then used by all buttons. If loading has failed, the next click tries
 * again.
 */
const once = (load: () => Promise<void>) => {
  // Keeps the promise and not just a flag, so a second click during loading waits for the same
  // run.
  let loading: Promise<void> | undefined
  return () =>
    (loading ??= load().catch(error => {
      // Without this, `??=` would hand out the same rejected promise at every later click.
      loading = undefined
      throw error
    }))
}

const apiClient = once(async () => {
  await scriptAt('https://apis.google.com/js/api.js')
  const { gapi } = libraries()
  // `gapi.client` can be used only after its module has loaded, so `init` has to wait for this
  // callback.
  await new Promise<void>(resolve => gapi.load('client', resolve))
  await gapi.client.init({ apiKey: settings.googleApiKey })
})

const identity = once(async () => {
  await scriptAt('https://accounts.google.com/gsi/client')
  libraries().google.accounts.oauth2.initTokenClient({
    client_id: settings.googleClientId,
    scope: 'https://www.googleapis.com/auth/drive',
    callback: '',
  })
})

export const offersDrive = () => Boolean(settings.googleApiKey && settings.googleClientId)

const pictures = 'image/png,image/jpeg,image/jpg'

/** The picker for the company's Google Drive. Undefined if the company has not connected one. */
export const drivePicker = async (picked: (documents: DriveDocument[]) => void): Promise<Picker | undefined> => {
  await apiClient()
  await identity()
  const { gapi, google } = libraries()
  await new Promise<void>(resolve => gapi.load('client:picker', resolve))
  await gapi.client.load('https://www.googleapis.com/discovery/v1/apis/drive/v3/rest')
  const stored = await useSettingsStore().getThirdPartyToken('google_oauth')
  // The token may lie in `token` or be the answer itself, as a string or as an object. `{ token: {
  // access_token: 'secret' } }` gives 'secret', and null gives undefined.
  const held = stored?.token ?? stored
  const token = typeof held === 'string' ? held : held?.access_token
  if (!token) return

  const { PickerBuilder, DocsView, DocsUploadView, Feature } = google.picker
  const view = new DocsView()
  view.setMimeTypes(pictures)
  return new PickerBuilder()
    .addView(view)
    .addView(new DocsUploadView())
    .enableFeature(Feature.MULTISELECT_ENABLED)
    .setDeveloperKey(settings.googleApiKey)
    .setOAuthToken(token)
    .setCallback(({ action, docs }) => action === 'picked' && picked(docs))
    .build()
}
