import { t } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'
import { encodeReceipt, usbPrinter } from './escpos'
import { pictureOfElement } from './picture'

interface UsbDevice {
  open(): Promise<void>
  selectConfiguration(number: number): Promise<void>
  claimInterface(number: number): Promise<void>
  transferOut(endpoint: number, data: Uint8Array): Promise<{ status?: string }>
  releaseInterface(number: number): Promise<void>
  close(): Promise<void>
}

interface Usb {
  requestDevice(wanted: { filters: object[] }): Promise<UsbDevice>
}

/** In pixels, which is half the number of the printer's dots. */
const rolls: Record<string, number | undefined> = { '80mm': 272, '58mm': 192 }

/** The width of a receipt on the company's paper roll. Undefined if it prints receipts on normal pages. */
export const receiptRoll = () =>
  settingOf('printing.printer_type') === 'usb'
    ? (rolls[settingOf('printing.thermal_size')] ?? rolls['80mm'])
    : undefined

const chooseDevice = async () => {
  const { usb } = navigator as { usb?: Usb }
  if (!usb) throw new Error(t('shared.usb_not_supported'))
  return usb.requestDevice({ filters: [] })
}

const send = async (device: UsbDevice, bytes: Uint8Array) => {
  await device.open()
  try {
    await device.selectConfiguration(1)
    await device.claimInterface(0)
    const { status } = await device.transferOut(1, bytes)
    if (status !== 'ok') throw new Error(t('shared.usb_transfer_failed'))
    await device.releaseInterface(0)
  } finally {
    await device.close()
  }
}

/**
 * Prints on a receipt printer that the user chooses. He must choose it first, because browsers allow that question only
 * within some seconds after his click, and drawing takes longer.
 */
export const printByUsb = async (content: HTMLElement, ready: () => Promise<unknown>) => {
  try {
    const device = await chooseDevice()
    await ready()
    const picture = pictureOfElement(content)
    const canvas = await picture.draw(0, picture.height)
    const pixels = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    await send(device, encodeReceipt(pixels, usbPrinter))
  } catch (failure) {
    alert((failure as Error)?.message ?? String(failure))
  }
}
