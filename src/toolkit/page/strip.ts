// The strip at the foot of every page: what users must see wherever they are, and what is theirs to press, covers no page there.
const strip = Object.assign(document.createElement('div'), { id: 'strip' })

/** Puts it there, or takes it away. */
export function inStrip(notice: HTMLElement, isWanted: boolean) {
  if (!isWanted) notice.remove()
  else if (notice.parentElement !== strip) strip.append(notice)
  const isThere = strip.childElementCount > 0
  isThere ? document.body.append(strip) : strip.remove()
  document.documentElement.classList.toggle('has-strip', isThere)
}
