import { ui } from './ui.ts'

/** Returns a file's content as a data URL. Rejects when the file can't be read. */
export function dataUrl(file: Blob): Promise<string> {
  const reader = new FileReader()
  const read = new Promise<void>((done, failed) => Object.assign(reader, { onload: done, onerror: failed }))
  reader.readAsDataURL(file)
  return read.then(() => reader.result as string)
}

/** Returns the content of a file that the user has chosen, as a data URL. Undefined when the file can't be read; then the user is told. */
export const chosenDataUrl = (file: Blob) =>
  dataUrl(file).catch(async () => {
    await ui.alert('File not read', 'Is it open in another program, or was it changed or deleted? Choose it again.', 'error')
    return undefined
  })
