/**
 * Reads a CSS `linear-gradient`. Returns its `angle` in degrees, 180 (downwards) when it has none, and as `stops` its colours with their places from 0 to 1,
 * spread evenly when they have none.
 */
export function readGradient(value: string) {
  const inner = value
    .trim()
    .replace(/^linear-gradient\(/, '')
    .replace(/\)$/, '')
  const parts = inner.split(/,(?![^(]*\))/).map(part => part.trim())
  if (parts.at(-1) === '') parts.pop()
  const angle = parts[0]?.endsWith('deg') ? Number.parseFloat(parts.shift()!) : 180
  const stops = parts.map((part, i) => {
    const [, color = part, percent] = /^(.*)\s([\d.]+)%$/.exec(part) ?? []
    return { color, pos: percent === undefined ? (parts.length > 1 ? i / (parts.length - 1) : 0) : Number(percent) / 100 }
  })
  return { angle, stops }
}
