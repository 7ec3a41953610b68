// Which saved record is open on the page. Masters and vouchers say so; bills and orders tell it in their address.
import { recordKinds } from '../rules/records.ts'

let told: { key: string | undefined } | undefined

/** "party:12", or nothing while the form is for a new one. */
export const tellOpenRecord = (key: string | undefined) => void (told = { key })

export function openRecord() {
  if (told) return told.key
  const id = new URLSearchParams(location.search).get('edit') ?? ''
  const kind = Object.values(recordKinds).find(({ screen, rk, opensWith }) => rk && !opensWith && screen === document.body.dataset.screen)
  return kind && /^[1-9]\d*$/.test(id) ? `${kind.rk}:${id}` : undefined
}
