type Pixels = Pick<ImageData, 'width' | 'height' | 'data'>

const initialise = [0x1b, 0x40]

interface Printer {
  /** Some printers can store only this number of rows of a picture. */
  mostRows: number
  lineEnd: number[]
}

export const bluetoothPrinter: Printer = { mostRows: 256, lineEnd: [0x0a] }
export const usbPrinter: Printer = { mostRows: Infinity, lineEnd: [0x0a, 0x0d] }

const wholeBytes = (dots: number) => Math.ceil(dots / 8) * 8

/** Atkinson's dithering adds an eighth of each dot's error to these neighbors. */
const neighbours = [
  [1, 0],
  [2, 0],
  [-1, 1],
  [0, 1],
  [1, 1],
  [0, 2],
]

/** One bit for each dot; black dots are 1. White dots are added until width and height fill whole bytes. */
const dithered = ({ width, height, data }: Pixels) => {
  const light = Float32Array.from({ length: width * height }, (_, dot) => {
    const [red, green, blue, alpha] = data.subarray(dot * 4, dot * 4 + 4)
    return 255 - ((255 - (0.299 * red + 0.587 * green + 0.114 * blue)) * alpha) / 255
  })
  const rowBytes = wholeBytes(width) / 8
  const bits = new Uint8Array(rowBytes * wholeBytes(height))
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const value = light[y * width + x]
      if (value < 128) bits[y * rowBytes + (x >> 3)] |= 0x80 >> (x & 7)
      const error = (value - (value < 128 ? 0 : 255)) / 8
      for (const [right, down] of neighbours)
        if (x + right >= 0 && x + right < width && y + down < height) light[(y + down) * width + x + right] += error
    }
  return { bits, rowBytes }
}

const lowFirst = (number: number) => [number & 255, number >> 8]

/** A picture for a receipt printer: one line feed, the picture, and four line feeds. */
export const encodeReceipt = (picture: Pixels, { mostRows, lineEnd }: Printer) => {
  const { bits, rowBytes } = dithered(picture)
  const size = Math.min(bits.length, mostRows * rowBytes)
  const parts: ArrayLike<number>[] = [initialise, lineEnd, lineEnd]
  for (let start = 0; start < bits.length; start += size) {
    const band = bits.subarray(start, start + size)
    parts.push([0x1d, 0x76, 0x30, 0, ...lowFirst(rowBytes), ...lowFirst(band.length / rowBytes)], band)
  }
  parts.push(...Array<number[]>(4).fill(lineEnd))
  return Uint8Array.from(parts.flatMap(part => Array.from(part)))
}
