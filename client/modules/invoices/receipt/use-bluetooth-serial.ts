import { onMounted, ref } from 'vue'
import { t } from '@/core/i18n'
import { platform, type BluetoothDevice } from '@/core/platform'

type Listener = (paired?: BluetoothDevice[], unpaired?: BluetoothDevice[]) => void
type EventName = 'scan-started' | 'scan-stopped'

// Shared by all components, since a phone has one Bluetooth radio.
let initialised = false
const enabled = ref(false)
const scanning = ref(false)
const pairedDevices = ref<BluetoothDevice[]>([])
const unpairedDevices = ref<BluetoothDevice[]>([])
const listeners: Record<EventName, Listener[]> = { 'scan-started': [], 'scan-stopped': [] }

const emit = (event: EventName, ...given: Parameters<Listener>) =>
  [...listeners[event]].forEach(heard => heard(...given))

export const failureText = (failure: unknown) => (failure as Error)?.message ?? JSON.stringify(failure)

/** Shows an error, if there is one, and resolves with whether the step has worked. */
const attempt = (title: string, step: Promise<unknown>) =>
  step.then(
    () => true,
    failure => {
      alert([title, failureText(failure)].filter(Boolean).join('\n'))
      return false
    },
  )

const askPhone = async () => (enabled.value = (await platform.bluetooth?.isEnabled().catch(() => false)) ?? false)

/**
 * The Bluetooth radio, or undefined if it is off. The user may have switched it since the last time, so the phone is
 * asked again.
 */
const radio = async () => ((await askPhone()) ? platform.bluetooth : void alert(t('invoices.enable_bluetooth')))

const initBleClient = async () => {
  if (initialised) return
  initialised = true
  await askPhone()
}

const scan = async () => {
  if (platform.system === 'web') return emit('scan-stopped')
  const bluetooth = scanning.value ? undefined : await radio()
  if (!bluetooth || scanning.value) return
  ;[pairedDevices.value, unpairedDevices.value, scanning.value] = [[], [], true]
  emit('scan-started')
  await attempt(
    'DEVICE LISTING FAILED',
    bluetooth.paired().then(found => (pairedDevices.value = found ?? [])),
  )
  await attempt(
    'DEVICE LISTING UNPAIRED FAILED',
    bluetooth.discoverUnpaired().then(found => (unpairedDevices.value = found ?? [])),
  )
  scanning.value = false
  emit('scan-stopped', pairedDevices.value, unpairedDevices.value)
}

const disconnectDevice = async () =>
  platform.bluetooth && attempt('DISCONNECTION FAILED', platform.bluetooth.disconnect())

const connectDevice = async (address: string) => {
  const bluetooth = await radio()
  if (!bluetooth) return false
  if (await bluetooth.isConnected().catch(() => false)) await disconnectDevice()
  return attempt('CONNECTION FAILED', bluetooth.connect(address))
}

const write = async (bytes: Uint8Array) => {
  const bluetooth = platform.system === 'web' ? undefined : await radio()
  return bluetooth ? attempt('WRITE FAILED', bluetooth.write(bytes)) : false
}

/**
 * The serial connection of the phone to a Bluetooth device. Connecting and writing resolve with whether they have
 * worked.
 */
export const useBluetoothSerial = (autoInit = true) => {
  onMounted(() => {
    platform.bluetooth?.requestPermissions().catch(() => {})
    if (autoInit) initBleClient()
  })
  return {
    scan,
    initBleClient,
    write,
    connectDevice,
    disconnectDevice,
    enabled,
    scanning,
    pairedDevices,
    unpairedDevices,
    addEventListeners: (event: EventName, listener: Listener) => void listeners[event].push(listener),
    removeEventListeners(event: EventName, listener: Listener) {
      if (listeners[event].includes(listener)) listeners[event].splice(listeners[event].indexOf(listener), 1)
    },
  }
}
