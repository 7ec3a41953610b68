// Draws the barcodes of lists.
const look = { format: 'CODE128', width: 1.2, height: 30, displayValue: true, fontSize: 12, textMargin: 2, margin: 10 }

/** Draws a barcode into each `<svg data-barcode="CODE">` inside the given elements. A code that no barcode can hold stays blank. */
export async function drawBarcodes(within: Element[]) {
  const places = within.flatMap(element => [...element.querySelectorAll<SVGElement>('svg[data-barcode]')])
  if (places.length === 0) return
  const { default: draw } = await import('jsbarcode')
  for (const place of places) {
    const code = place.dataset.barcode!
    delete place.dataset.barcode
    try {
      draw(place, code, look)
    } catch {
      place.remove() // the code has letters that no barcode has, and an empty drawing would be 150 px high
    }
  }
}
