// Short movements that show the user what is new on the screen.

/** It matches where the user wants no moving pictures. */
export const isStill = matchMedia('(prefers-reduced-motion: reduce)')
/** Lets a new or changed element come from the look `from` to its own, so that the eye finds it. `delay`: in milliseconds. */
export const comeFrom = (element: Element, from: Keyframe, delay = 0) =>
  void (isStill.matches || element.animate([from, {}], { duration: 180, delay, fill: 'backwards' }))
