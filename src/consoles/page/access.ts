// A button on a company's tile sets what each of its user types sees, without opening the company.
import { AccessMapper, closeAccess } from '../../organisation/page/access-mapper.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Client } from '../rules/clients.ts'
import type { Console } from './console.ts'
import '../../organisation/page/people.css'

export const accessButton = html`<button type="button" class="btn btn-row access-btn" title="Menu & widget permissions per user type">🛡 Access</button>`

/**
 * Makes each `accessButton` on the tiles open a pop-up, in which the rights of the company's user types are changed. The pop-up shows `title` before the
 * company's name, and `says` after the company's code.
 */
export function installAccess(console: Console, mode: 'support' | 'owner', title: string, says: string) {
  /** Returns the reply. If the session has ended, the sign-in takes the place of the pop-up. */
  async function heard<Reply extends { status?: number; message?: string }>(asked: Promise<Reply>) {
    const reply = await asked
    if (reply.status === 401) closeAccess()
    console.isEnded(reply)
    return reply
  }
  const open = ({ org_name, secure_code }: Client) =>
    AccessMapper.open({
      title: `${title} — ${org_name || secure_code}`,
      subtitle: `${secure_code} · ${says}`,
      loadPerm: target_type => heard(ask(`${mode}AccessPermGet`, { secure_code, target_type })),
      savePerm: request => heard(ask(`${mode}AccessPermSave`, { ...request, secure_code })),
    })
  document.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('.access-btn')
    const client = button && console.clientAt(button)
    if (client) void open(client)
  })
}
