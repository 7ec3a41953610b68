// A text that ends in "…" for want of room shows whole under the mouse.

/** What has its text as `title` from here. It may change, or get room. */
const told = new WeakSet<HTMLElement>()

function isCut(one: HTMLElement) {
  if (one.matches('[type=password]')) return false // it stays hidden
  if (one.scrollWidth <= one.clientWidth && one.scrollHeight <= one.clientHeight) return false
  const { textOverflow, webkitLineClamp } = getComputedStyle(one)
  return one.scrollWidth > one.clientWidth ? textOverflow === 'ellipsis' : webkitLineClamp !== 'none'
}

// biome-ignore lint/performance/useDomNodeTextContent: keeps the lines of a cell apart
const wholeText = (one: HTMLElement) => one.dataset.says ?? (one instanceof HTMLInputElement ? one.value : one.innerText.trim())

/** Shows each text that is cut off in full under the mouse. */
export function installCutTexts() {
  document.addEventListener('mouseover', ({ target }) => {
    let one = target as HTMLElement | null
    for (let depth = 0; one && depth < 4; depth++, one = one.parentElement) {
      if (told.delete(one)) one.removeAttribute('title') // an empty one would hide that of the element around it
      if (one.title) return
      if (!isCut(one)) continue
      one.title = wholeText(one)
      return void told.add(one)
    }
  })
}
