/** Returns a faint picture of the word NIVRA, for the background of a workbook's pages. The picture is a PNG as a data URL. */
export function watermark(): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1120, height: 600 })
  const pen = canvas.getContext('2d')!
  pen.translate(560, 300)
  pen.rotate(-Math.PI / 9)
  Object.assign(pen, { font: 'bold 260px Arial', textAlign: 'center', textBaseline: 'middle', fillStyle: 'rgba(0, 0, 0, 0.07)' })
  pen.fillText('NIVRA', 0, 0)
  return canvas.toDataURL('image/png')
}
