// Works out addresses of the shop's own network.

/** An address of this PC. */
export interface Own {
  family: string
  internal: boolean
  address: string
  netmask?: string
}
const bytes = (address: string) => address.split('.').map(Number)
const outside = (all: readonly Own[]) => all.filter(({ family, internal }) => family === 'IPv4' && !internal)

/**
 * Returns the addresses to which a message for all PCs nearby is sent: "255.255.255.255", and an address for each network of this PC. `all`: this PC's own
 * addresses.
 */
export const broadcastAddresses = (all: readonly Own[]) => [
  ...new Set([
    '255.255.255.255',
    ...outside(all).flatMap(({ address, netmask }) => {
      const mask = netmask && bytes(netmask)
      return mask
        ? [
            bytes(address)
              .map((byte, place) => (byte | ~mask[place]!) & 255)
              .join('.'),
          ]
        : []
    }),
  ]),
]

const isPrivate = (address: string) => /^(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/.test(address)
/** Returns the address at which other PCs of the shop most likely reach this PC. Without a network, returns "127.0.0.1". `all`: this PC's own addresses. */
export const lanAddress = (all: readonly Own[]) => {
  const own = outside(all).map(({ address }) => address)
  return own.find(isPrivate) ?? own[0] ?? '127.0.0.1'
}

/** True for digits and dots as in an address. Whether a PC is there shows when it is asked. */
export const isAddress = (text: string) => /^[\d.]{7,15}$/.test(text)
