/*
 * Adapts the serial plugin of the phone to the BluetoothSerial type, mostly by unwrapping the
 * objects in which the plugin returns its results. Without the plugin the export is undefined, so
 * callers must test for it first.
 */
import { base64Of } from '../../helpers/base64'
import type { BluetoothSerial } from '../types'
import { androidPermissions, bluetoothSerial as plugin } from './own-plugins'

const permissions = ['BLUETOOTH', 'BLUETOOTH_ADMIN', 'BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN'].map(
  name => `android.permission.${name}`,
)

export const bluetooth: BluetoothSerial | undefined = plugin && {
  async requestPermissions() {
    const { granted } = (await androidPermissions?.check({ permission: permissions[0] })) ?? {}
    if (!granted) await androidPermissions?.request({ permissions })
  },
  isEnabled: async () => (await plugin!.isEnabled()).enabled,
  paired: async () => (await plugin!.list()).devices,
  discoverUnpaired: async () => (await plugin!.discoverUnpaired()).devices,
  isConnected: async () => (await plugin!.isConnected()).connected,
  connect: address => plugin!.connect({ address }),
  disconnect: () => plugin!.disconnect(),
  // The channel to the plugin carries text, so the bytes 1, 2, 3 travel as AQID.
  write: async bytes => plugin!.write({ data: await base64Of(new Blob([bytes as BlobPart])) }),
}
