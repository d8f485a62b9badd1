/*
 * Compares the bytes made from a tiny and a large picture for two printers that differ in line end
 * and rows per piece.
 */
import { expect, test } from 'vitest'
import { bluetoothPrinter, encodeReceipt, usbPrinter } from './escpos'

test('a receipt is filled up with white to whole bytes, the leftmost dot the highest bit', () => {
  const [black, white, clear] = [
    [0, 0, 0, 255],
    [255, 255, 255, 255],
    [0, 0, 0, 0],
  ]
  // Pure black and white leave no error to spread, so each bit follows from its own dot. A clear
  // dot counts as white.
  const data = new Uint8ClampedArray([black, white, clear, white, black, black].flat())
  const image = [0x1d, 0x76, 0x30, 0, 1, 0, 8, 0, 0b1000_0000, 0b0110_0000, 0, 0, 0, 0, 0, 0]
  const encoded = (printer: typeof usbPrinter) => [...encodeReceipt({ width: 3, height: 2, data }, printer)]
  expect(encoded(bluetoothPrinter)).toEqual([0x1b, 0x40, 10, 10, ...image, 10, 10, 10, 10])
  expect(encoded(usbPrinter)).toEqual([0x1b, 0x40, 10, 13, 10, 13, ...image, 10, 13, 10, 13, 10, 13, 10, 13])
})

test('only a printer that asks for it gets the picture in pieces', () => {
  // 601 dots fill 76 bytes, and 1234 rows become 1240. Pieces of 256 rows make five, each with 8
  // bytes in front.
  const picture = { width: 601, height: 1234, data: new Uint8ClampedArray(601 * 1234 * 4) }
  const whole = encodeReceipt(picture, usbPrinter)
  expect([...whole.subarray(6, 14)]).toEqual([0x1d, 0x76, 0x30, 0, 76, 0, 1240 % 256, 1240 >> 8])
  expect(whole).toHaveLength(6 + 8 + 76 * 1240 + 8)
  expect(encodeReceipt(picture, bluetoothPrinter)).toHaveLength(4 + 5 * 8 + 76 * 1240 + 4)
})
