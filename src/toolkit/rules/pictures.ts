/** Returns the width and height that a picture gets when its longer side may be at most `bound`. Its proportions stay, and smaller pictures keep their size. */
export function fitted(width: number, height: number, bound: number) {
  if (Math.max(width, height) <= bound) return { width, height }
  return width > height ? { width: bound, height: Math.round((height * bound) / width) } : { width: Math.round((width * bound) / height), height: bound }
}
