/** Returns the width and height of a picture whose longer side may be at most `bound`. Proportions stay, and smaller pictures keep their size. */
export function fitted(width: number, height: number, bound: number) {
  if (Math.max(width, height) <= bound) return { width, height }
  return width > height ? { width: bound, height: Math.round((height * bound) / width) } : { width: Math.round((width * bound) / height), height: bound }
}
