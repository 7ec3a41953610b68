/** Reads a file as a data URL. */
export function dataUrl(file: Blob): Promise<string> {
  const reader = new FileReader()
  const read = new Promise<void>((done, failed) => Object.assign(reader, { onload: done, onerror: failed }))
  reader.readAsDataURL(file)
  return read.then(() => reader.result as string)
}
