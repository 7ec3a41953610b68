// Nivra's logo, sharp at any size.
const drawn = (inside: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 32 32">${inside}</svg>`)}`
const letter = (colour: string) => `<path d="M10 23V9l12 14V9" fill="none" stroke="${colour}" stroke-width="3.4"/>`

export const logo = drawn(`<rect width="32" height="32" rx="7" fill="#0b7a6f"/>${letter('#fff')}`)
/** The letter alone, for a place that has a background already. */
export const logoWithoutGround = drawn(letter('#0b7a6f'))
