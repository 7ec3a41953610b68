/**
 * Enlarges this window again whenever the user has made it smaller than `width` × `height`. Looks a moment after the event: during it, the browser can still
 * tell the old size.
 */
export const keepLeastSize = (width: number, height: number) =>
  addEventListener('resize', () =>
    setTimeout(() => {
      if (outerWidth < width || outerHeight < height) resizeTo(Math.max(outerWidth, width), Math.max(outerHeight, height))
    }),
  )
