/** Returns a file's content as a data URL. Rejects when the file can't be read, such as one that another program has open. */
export function dataUrl(file: Blob): Promise<string> {
  const reader = new FileReader()
  const read = new Promise<void>((done, failed) => Object.assign(reader, { onload: done, onerror: failed }))
  reader.readAsDataURL(file)
  return read.then(() => reader.result as string)
}
