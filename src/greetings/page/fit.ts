// Gives a photo or video the room in its frame that its shape needs.
import { boxCss, isTall } from '../rules/look.ts'

const size = ({ clientWidth: width, clientHeight: height }: Element) => ({ width, height })

/**
 * Shapes the box for a photo or video in this frame. `ratio`: the width of the photo or video divided by its height. Does nothing for the ratio 0, or when the
 * frame has no such box.
 */
export function fitBox(frame: Element, ratio: number) {
  const wrapper = frame.querySelector<HTMLElement>('.fr-mwrap')
  const box = wrapper?.querySelector('.fr-media:not(.fr-media-empty)')
  if (!wrapper || !box || !(ratio > 0)) return
  for (const fitted of ['width', 'height', 'flex', 'margin-block']) wrapper.style.removeProperty(fitted) // an add-on's own styles stay
  wrapper.style.cssText += boxCss(size(frame), size(wrapper), Number.parseFloat(getComputedStyle(box).borderLeftWidth), ratio, frame.matches('.fr-tall'))
}

export type Shown = HTMLImageElement | HTMLVideoElement
/** Returns the width of a photo or video divided by its height; 0 until it is loaded. */
export const ratioOf = (shown: Shown) => {
  const [width, height] = shown instanceof HTMLVideoElement ? [shown.videoWidth, shown.videoHeight] : [shown.naturalWidth, shown.naturalHeight]
  return width > 0 && height > 0 ? width / height : 0
}

/**
 * Fits the frame around a photo or video to its shape. Returns the width of the photo or video divided by its height. Does nothing and returns 0 until the
 * photo or video is loaded, or when it has no frame.
 */
export function fitTo(shown: Shown) {
  const ratio = ratioOf(shown)
  const frame = shown.closest('.frame')
  if (!frame || ratio === 0) return 0
  frame.classList.toggle('fr-tall', isTall(ratio, 1))
  fitBox(frame, ratio)
  return ratio
}
