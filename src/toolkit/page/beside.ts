// Where a box that floats over the page stands: at an element of it, and always whole in the window.

interface Place {
  gap?: number
  /** As near as it comes to the window's edges; to the upper one as near as `top`. */
  edge?: number
  top?: number
  /** Which of its sides keeps to the element's. */
  side?: 'left' | 'right' | 'middle'
  /** It stands above the element where there is room, and below it otherwise. */
  above?: boolean
}

export function putBeside(box: HTMLElement, element: Element, { gap = 6, edge = 8, top = edge, side = 'left', above = false }: Place = {}) {
  const at = element.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height } = box
  const over = at.top - gap - height
  const under = at.bottom + gap
  const isOver = over >= top && (above || under + height + edge > innerHeight)
  const left = { left: at.left, right: at.right - width, middle: (at.left + at.right - width) / 2 }[side]
  box.style.left = `${Math.max(edge, Math.min(left, innerWidth - width - edge))}px`
  box.style.top = `${Math.max(top, Math.min(isOver ? over : under, innerHeight - height - edge))}px`
}
