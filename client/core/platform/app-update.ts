/*
 * Connects the screens for app updates with the platform object. The version lives in one ref at
 * module level, so every caller of the composable sees the same value, which stays empty until
 * loadUpdateVersion has run.
 */
import { ref } from 'vue'
import { router } from '../router'
import { platform } from './index'

/** The installed version without dots, as the phone's requests send it. */
const updateVersion = ref('')

const loadUpdateVersion = async () => {
  // The version 1.12.3 becomes 1123.
  updateVersion.value = (await platform.appVersion()).replaceAll('.', '')
  return updateVersion.value
}

const checkAppUpdates = async () => {
  const { available } = await platform.updateInfo()
  if (available) await router.replace({ name: 'tenancy-mobile-update' })
  return available
}

const performImmediateUpdate = async () => {
  const { available, immediate } = await platform.updateInfo()
  if (!available) console.info('UPDATE NOT FOUND')
  else if (immediate) await platform.startImmediateUpdate()
}

export const useAppUpdate = () => ({
  platform: platform.system === 'android' ? 'android' : 'ios',
  updateVersion,
  loadUpdateVersion,
  checkAppUpdates,
  performImmediateUpdate,
  // Looks the function up at the call, so it finds the one from the shell.
  openAppStore: () => platform.openAppStore(),
})
