// The strip at the foot of every page. What users must see or press wherever they are is shown there, where it covers no page.
const strip = Object.assign(document.createElement('div'), { id: 'strip' })

/** Shows a notice in the strip at the foot of the window. With `isWanted` false, removes the notice. */
export function inStrip(notice: HTMLElement, isWanted: boolean) {
  if (!isWanted) notice.remove()
  else if (notice.parentElement !== strip) strip.append(notice)
  const isThere = strip.childElementCount > 0
  isThere ? document.body.append(strip) : strip.remove()
  document.documentElement.classList.toggle('has-strip', isThere)
}
