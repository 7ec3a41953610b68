// Tells to which addresses Nivra sends data, and which sites it opens in its own windows.

/** Returns the address when it begins with https:// or is on this PC; undefined for any other. */
export function safeAddress(address: string) {
  const given = URL.canParse(address) ? new URL(address) : undefined
  const isHere = given && ['localhost', '127.0.0.1', '[::1]'].includes(given.hostname)
  return given?.protocol === 'https:' || (isHere && given?.protocol === 'http:') ? address : undefined
}
