export const base64Of = (content: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new window.WebFileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(content)
  })
