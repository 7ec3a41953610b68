// The list box for the state in the organisation's forms. A GSTIN decides the state and locks the list; without a GSTIN the user chooses.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { watch } from '../../toolkit/page/watch.ts'
import { html } from '../../toolkit/rules/html.ts'

/** The state of a new organisation, Karnataka, which is also the server's default. */
const DEFAULT_CODE = 29

let loaded = false
let wanted = DEFAULT_CODE

const list = () => document.querySelector<HTMLSelectElement>('#org_state_code')
/** Says below the list why it is locked. */
const hint = Object.assign(document.createElement('div'), { id: 'org_state_hint', className: 'said-below', hidden: true })
/** True when the state can be chosen. If the states couldn't be read, that is true of each: a GSTIN then still decides. */
function isListed(code: number) {
  const listed = [...(list()?.options ?? [])].flatMap(({ value }) => (value ? Number(value) : []))
  return code > 0 && (listed.length === 0 || listed.includes(code))
}

/** Returns the code of the state that the typed GSTIN begins with; undefined while it isn't complete, or when no such state is listed. */
function stateOfGstin() {
  const gstin = document.querySelector<HTMLInputElement>('#org_gst')?.value.trim().toUpperCase() ?? ''
  const code = /^\d\d[0-9A-Z]{13}$/.test(gstin) ? Number(gstin.slice(0, 2)) : 0
  return isListed(code) ? code : undefined
}

const select = (code: number) => {
  list()!.value = isListed(code) ? String(code) : ''
}

/** Chooses and locks the state of the typed GSTIN, or opens the list when there is none. */
function sync() {
  const states = list()
  if (!loaded || !states) return
  const code = stateOfGstin()
  if (code) select(code)
  states.disabled = code !== undefined
  states.title = code ? 'Taken from the GST Number' : 'State'
  hint.textContent = code ? 'State is taken from the GST Number.' : ''
  hint.hidden = !code
}

/** Chooses and reads the state, by its GST code. */
export const OrgState = {
  set(code: unknown) {
    wanted = Number(code) > 0 ? Number(code) : DEFAULT_CODE
    if (!loaded || !list()) return
    select(wanted)
    sync()
  },
  reset: () => OrgState.set(DEFAULT_CODE),
  /** Returns undefined when no state is chosen, or the list hasn't been read: the saved state then stays. */
  get: () => (loaded ? (stateOfGstin() ?? (Number(list()?.value) || undefined)) : undefined),
  sync,
}

/** Returns the state to save. On a slow line the list may still be on its way: a typed GSTIN decides all the same. */
export const stateToSave = () => OrgState.get() ?? stateOfGstin()

async function fill(states: HTMLSelectElement) {
  const listed = (await ask('getStates')).filter(({ st_code }) => Number(st_code) > 0)
  states.innerHTML = html`<option value="">Select State</option>${listed.map(
    ({ st_code, st_name }) => html`<option value="${Number(st_code)}"${Number(st_code) === wanted && html` selected`}>${st_name}</option>`,
  )}`.text
  states.parentElement!.append(hint)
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
