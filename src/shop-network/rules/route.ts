// Decides where a request goes: to the cloud, or to the shop's own server, which serves one company and no console.

/** The shop's own server, as this PC reaches it. */
export interface Near {
  base: string
  /** The server's name, which a save notes and users read. */
  name: string
  company: string
  token?: Promise<string>
  /** True when the server answers. */
  isThere: boolean
  /** True when the cloud has taken the company over, or knows of no Shop Server any more. */
  isOver: boolean
}
export interface Place {
  cloud?: string
  shop?: Near
  /** Until this time the user wants to work with the cloud. */
  cloudUntil: number
  /** The company that a console has opened on this PC. */
  client?: string
}

const isSame = (one: string | null | undefined, other: string) => one?.toUpperCase() === other.toUpperCase()

const toCloud = ({ cloud = '' }: Place) => ({ base: cloud, server: '' })
const toShop = ({ base, name: server, token }: Near) => ({ base, server, token })

/**
 * Returns the server for a new request. That is the Shop Server if it serves this company and answers, else the cloud, whose name (`server`) is empty.
 * `mayCloud`: true if the cloud may take the request when the Shop Server fails.
 */
export function route(place: Place, company: string | null | undefined, now: number) {
  const { shop, cloudUntil, client } = place
  const isShops = shop?.company && isSame(company, shop.company) && (client === undefined || isSame(client, shop.company))
  return isShops && shop.isThere && now >= cloudUntil ? { ...toShop(shop), mayCloud: true } : toCloud(place)
}

/**
 * Returns the server for the rest of a save that began at `server`. That is the same server, even while it doesn't answer. If it will never come back, returns
 * the cloud, with `isOther` true.
 */
export function routeBack(place: Place, server: string, company: string | null) {
  const { shop } = place
  if (!server) return toCloud(place)
  return shop && isSame(company, shop.company) && (shop.isThere || !shop.isOver) ? toShop(shop) : { ...toCloud(place), isOther: true }
}
