/**
 * Turns the reader's events into a promise; `base64Of` keeps only what follows the comma of the
 * data URL.
 */
export const readDataUrl = (content: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new window.WebFileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(content)
  })

export const base64Of = async (content: Blob) => (await readDataUrl(content)).split(',')[1] ?? ''
