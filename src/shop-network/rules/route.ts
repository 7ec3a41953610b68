// Where a request goes: to the cloud, or to the shop's own server. That one serves one company, and no console.

/** The shop's own server, as this PC reaches it. */
export interface Near {
  base: string
  /** What a save notes of it, and users read. */
  name: string
  company: string
  token?: Promise<string>
  /** It answers. */
  isThere: boolean
  /** The cloud has taken the company over, or knows of no Shop Server any more. */
  isOver: boolean
}
export interface Place {
  cloud?: string
  shop?: Near
  /** The user wants the cloud until then. */
  cloudUntil: number
  /** The company that a console has opened on this PC. */
  client?: string
}

const isSame = (one: string | null | undefined, other: string) => one?.toUpperCase() === other.toUpperCase()

const toCloud = ({ cloud = '' }: Place) => ({ base: cloud, server: '' })
const toShop = ({ base, name: server, token }: Near) => ({ base, server, token })

export function route(place: Place, company: string | null | undefined, now: number) {
  const { shop, cloudUntil, client } = place
  const isShops = shop?.company && isSame(company, shop.company) && (client === undefined || isSame(client, shop.company))
  return isShops && shop.isThere && now >= cloudUntil ? { ...toShop(shop), mayCloud: true } : toCloud(place)
}

/** Where a save goes on that began at `server`: there, be it silent now, for as long as it may come back. */
export function routeBack(place: Place, server: string, company: string | null) {
  const { shop } = place
  if (!server) return toCloud(place)
  return shop && isSame(company, shop.company) && (shop.isThere || !shop.isOver) ? toShop(shop) : { ...toCloud(place), isOther: true }
}
