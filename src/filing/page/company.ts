// Reads the company whose returns a page is about. If the company can't use the page, the page says why, and nothing else.
import { must } from '../../toolkit/page/ask.ts'
import { show } from '../../toolkit/page/dom.ts'
import { lastKnown } from '../../toolkit/page/needed.ts'
import { gstin as rule } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { nameSite } from './portal.ts'

export interface Blocked {
  title: string
  text: string | Markup
}

/**
 * Returns the company's GSTIN and name. If the company can't use the page, the page only shows why, and undefined comes back. `composition`: the reason under
 * the composition scheme. `needs`: what a missing GSTIN prevents, such as "GSTR-1 filing".
 */
export async function filingCompany({ composition, needs }: { composition: Blocked; needs: string }) {
  // These facts are kept on the PC, so the PAN is not among them.
  const asked = Promise.all([must('getOrganisation'), must('gstPortalSite')]).then(([{ org_name = '', org_gst = '', is_composition }, site]) => ({
    org_name,
    org_gst,
    is_composition,
    site,
  }))
  const { facts } = await lastKnown('filingCompany', asked)
  nameSite(facts.site)
  const gstin = (facts.org_gst ?? '').trim().toUpperCase()
  const missing = {
    title: 'Add your GSTIN first',
    text: html`${needs} needs a valid GSTIN. Add it in <a href="/organisation">Organisation Master</a> and come back.`,
  }
  const why = facts.is_composition === 1 ? composition : rule.complete(gstin) ? undefined : missing
  if (!why) return { gstin, name: facts.org_name }
  show(
    html`<section class="sheet blocked" id="gfBlocker"><i class="bi bi-info-circle"></i><h1 id="gfBlockerTitle">${why.title}</h1><p id="gfBlockerText">${why.text}</p></section>`,
  )
  document.querySelector<HTMLElement>('#gfBlockerText a')?.focus()
}
