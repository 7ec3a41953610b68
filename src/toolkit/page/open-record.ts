// Knows which saved record is open on the page. Masters and vouchers say it here; bills and orders have it in their address.
import { recordKinds } from '../rules/records.ts'

let told: { key: string | undefined } | undefined

/** Takes the record out of the page's address: it would open again when the user reloads the page or comes back to it. */
export function nameNoRecord() {
  const address = new URL(location.href)
  address.searchParams.delete('edit')
  history.replaceState(history.state, '', address)
}

/** Notes which record is open: "party:12", or undefined while the form is for a new one. The address stops naming a record that is closed. */
export function tellOpenRecord(key: string | undefined) {
  if (told?.key && told.key !== key) nameNoRecord()
  told = { key }
}

/** Returns the key of the open record, such as "party:12"; undefined while the page enters a new one. */
export function keyOfOpenRecord() {
  if (told) return told.key
  const id = new URLSearchParams(location.search).get('edit') ?? ''
  const kind = Object.values(recordKinds).find(({ screen, rk, opensWith }) => rk && !opensWith && screen === document.body.dataset.screen)
  return kind && /^[1-9]\d*$/.test(id) ? `${kind.rk}:${id}` : undefined
}
