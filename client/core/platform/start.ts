import { useAppUpdate } from './app-update'
import { platform } from './index'
import { startNetworkWatcher } from './network'

/** The phone shell's own start-up; a step that fails ends it, and the screens go on without the rest. */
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
