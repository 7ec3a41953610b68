// Places a box that floats over the page beside an element, and always whole within the window.

interface Place {
  /** The distance from the element, in pixels. */
  gap?: number
  /** The least distance from the window's edges; from the upper one `top`. */
  edge?: number
  top?: number
  /** Which side of the box is aligned with the same side of the element. */
  side?: 'left' | 'right' | 'middle'
  /** Places the box above the element where there is room, and else below it. */
  above?: boolean
}

/**
 * Moves a floating box next to an element, wholly inside the window. The box is placed below the element, or above it where there is no room, or else at its
 * side. `above`: try the place above first.
 */
export function putBeside(box: HTMLElement, element: Element, { gap = 6, edge = 8, top = edge, side = 'left', above = false }: Place = {}) {
  const at = element.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height } = box
  const over = at.top - gap - height
  const under = at.bottom + gap
  const isOver = over >= top && (above || under + height + edge > innerHeight)
  const fits = isOver || under + height + edge <= innerHeight
  const aside = [at.right + gap, at.left - gap - width].find(left => !fits && left >= edge && left + width + edge <= innerWidth)
  const left = aside ?? { left: at.left, right: at.right - width, middle: (at.left + at.right - width) / 2 }[side]
  box.style.left = `${Math.max(edge, Math.min(left, innerWidth - width - edge))}px`
  box.style.top = `${Math.max(top, Math.min(isOver ? over : under, innerHeight - height - edge))}px`
}
