// What this company lacks because it has no cloud, such as the map. A page gets it with its HTML, and it doesn't change.
import type { CloudOnly } from '../rules/cloud-only.ts'

const { lacks: written } = document.documentElement.dataset
export const hasCloud = written === undefined
export const lacked = (written?.split(' ') ?? []) as CloudOnly[]
/** True when this company has no cloud, and so not what `name` says, such as 'map'. */
export const lacks = (name: CloudOnly) => lacked.includes(name)
