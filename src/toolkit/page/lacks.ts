// What this company does without because it has no cloud. A page knows it when it opens, and it stays so.
import type { CloudOnly } from '../rules/cloud-only.ts'

const { lacks: written } = document.documentElement.dataset
export const hasCloud = written === undefined
export const lacked = (written?.split(' ') ?? []) as CloudOnly[]
export const lacks = (name: CloudOnly) => lacked.includes(name)
