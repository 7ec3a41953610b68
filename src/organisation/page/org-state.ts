// The State list of the organisation's forms. A GSTIN decides the state, and locks the list on it; without one the user chooses.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { watch } from '../../toolkit/page/watch.ts'
import { html } from '../../toolkit/rules/html.ts'

/** What a new organisation starts with; the server's own default. */
const DEFAULT_CODE = 29

let loaded = false
let wanted = DEFAULT_CODE

const list = () => document.querySelector<HTMLSelectElement>('#org_state_code')
const isListed = (code: number) => [...(list()?.options ?? [])].some(({ value }) => value !== '' && Number(value) === code)

/** The listed state that a complete GSTIN begins with. */
function stateOfGstin() {
  const gstin = document.querySelector<HTMLInputElement>('#org_gst')?.value.trim().toUpperCase() ?? ''
  const code = /^\d\d[0-9A-Z]{13}$/.test(gstin) ? Number(gstin.slice(0, 2)) : 0
  return isListed(code) ? code : undefined
}

const select = (code: number) => {
  list()!.value = isListed(code) ? String(code) : ''
}

function sync() {
  const states = list()
  if (!loaded || !states) return
  const code = stateOfGstin()
  if (code) select(code)
  states.disabled = code !== undefined
  states.title = code ? 'Taken from the GST Number' : 'State'
  const hint = document.querySelector<HTMLElement>('#org_state_hint')
  if (!hint) return
  hint.textContent = code ? 'State is taken from the GST Number.' : ''
  hint.hidden = !code
}

export const OrgState = {
  set(code: unknown) {
    wanted = Number(code) > 0 ? Number(code) : DEFAULT_CODE
    if (!loaded || !list()) return
    select(wanted)
    sync()
  },
  reset: () => OrgState.set(DEFAULT_CODE),
  /** Nothing leaves the stored state as it is. */
  get: () => (loaded ? (stateOfGstin() ?? (Number(list()?.value) || undefined)) : undefined),
  sync,
}

async function fill(states: HTMLSelectElement) {
  const listed = (await ask('getStates')).filter(({ st_code }) => Number(st_code) > 0)
  states.innerHTML = html`<option value="">Select State</option>${listed.map(
    ({ st_code, st_name }) => html`<option value="${Number(st_code)}"${Number(st_code) === wanted && html` selected`}>${st_name}</option>`,
  )}`.text
  loaded = true
  sync()
}

watch('#org_state_code', ([states]) => void fill(states as HTMLSelectElement))
for (const type of ['input', 'change']) {
  document.addEventListener(type, ({ target }) => {
    if ((target as Element).id === 'org_gst') sync()
  })
}
publish({ OrgState })
