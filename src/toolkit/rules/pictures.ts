/** The longer side becomes the bound, the other keeps the proportion; smaller pictures stay as they are. */
export function fitted(width: number, height: number, bound: number) {
  if (Math.max(width, height) <= bound) return { width, height }
  return width > height ? { width: bound, height: Math.round((height * bound) / width) } : { width: Math.round((width * bound) / height), height: bound }
}
