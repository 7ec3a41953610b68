/**
 * Reads a CSS `linear-gradient`. `angle`: its direction in degrees, 180 (downwards) when the text has none. `stops`: its colours, each with its place from 0 to
 * 1.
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
