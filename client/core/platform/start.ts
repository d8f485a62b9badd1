import { useAppUpdate } from './app-update'
import { platform } from './index'
import { startNetworkWatcher } from './network'

/** The start of the phone shell. If a step fails, the following ones are left out, and the client still works. */
export const startPhone = async () => {
  await useAppUpdate().performImmediateUpdate()
  if (platform.system === 'android') {
    console.info('ENABLING BACKGROUND MODE')
    await platform.enableBackgroundMode()
  }
  console.info('INIT NETWORK WATCHER')
  await startNetworkWatcher()
  console.info('INIT PUSH NOTIFICATIONS')
  await platform.registerPush()
}
