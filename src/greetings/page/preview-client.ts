// The choice of the customer for whom the team sees its greetings.
import { refusal } from '../../consoles/page/team-page.ts'
import type { Client } from '../../consoles/rules/clients.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Org } from '../operations.ts'
import { sample } from '../rules/planner.ts'

const CLIENT = 'em.previewCode'

/** Returns the choices: the sample company and all customers. At first the one that this PC remembers is chosen, else the first with a name. */
function choicesOf(clients: readonly Client[]) {
  const kept = localStorage.getItem(CLIENT)
  const isThere = clients.some(({ secure_code }) => secure_code === kept)
  const chosen = isThere || kept === '' ? kept! : (clients.find(({ org_name }) => org_name)?.secure_code ?? '')
  const option = (code: string, text: string) => html`<option value="${code}"${code === chosen && html` selected`}>${text}</option>`
  return html`${option('', 'Sample organisation')}${clients.map(({ secure_code, org_name }) => option(secure_code, `${org_name || '(no organisation yet)'} [${secure_code}]`))}`
}

/**
 * Fills the select with the customers. Returns a function that reads the chosen customer's organisation. It returns the sample company when no customer is
 * chosen, or when reading fails. `changed` runs when the user chooses another customer.
 */
export function previewClient(select: HTMLSelectElement, changed: () => void): () => Promise<Org> {
  const fill = (clients: readonly Client[]) => void (select.innerHTML = choicesOf(clients).text)
  fill([])
  const ready = ask('supportListTenants', { refresh: false }).then(({ status, data = [] }) =>
    fill(status === 200 ? data.filter(({ available }) => available) : []),
  )
  select.addEventListener('change', () => {
    keepText(CLIENT, select.value)
    changed()
  })

  async function read(code: string) {
    const reply = await ask('eventOrgPreview', code)
    const why = refusal(reply, 'Could not load this client')
    if (!why) return reply.data && Object.keys(reply.data).length > 0 ? reply.data : sample
    orgs.delete(code) // the next preview asks again
    ui.toast(why, 'error')
    return sample
  }
  /** The organisations by customer, also those that are still being read. */
  const orgs = new Map<string, Promise<Org>>()
  return async () => {
    await ready
    const code = select.value
    if (!code) return sample
    const org = orgs.get(code) ?? read(code)
    orgs.set(code, org)
    return org
  }
}
