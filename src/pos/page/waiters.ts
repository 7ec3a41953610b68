// The choice of a table's waiter. The list begins with the designation that the company has chosen.

import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { firstLetter } from '../../toolkit/rules/columns.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type PartyRow, usualDesignation, type Waiter, waitersFor } from '../rules/floor.ts'
import { dining } from './dining.ts'
import { floor } from './floor.ts'

const word = 'waiter'
const one = `${/^[aeiou]/i.test(word) ? 'an' : 'a'} ${word}`

const markup = ({ label, table }: PartyRow, usual: number) => {
  const { designations } = dining.now
  const option = (id: number, name: string) => html`<option value="${id}"${id === usual && html` selected`}>${name}</option>`
  return html`<div class="waiters"><div class="page-head"><button type="button" class="btn btn-quiet" data-does="back" title="Back to tables (Esc)" aria-label="Back to tables"><i class="bi bi-arrow-left"></i></button
    ><h1>Select ${one}</h1><span class="muted">${label} · ${table.area} · ${counted(table.seats, 'seat')}</span>
    <div class="head-boxes"><input type="search" class="form-control" id="waiterSearch" placeholder="Search name / phone" aria-label="Search name / phone" autocomplete="off"
      >${
        designations.length > 0 &&
        html`<select class="form-select" id="waiterDesignation" aria-label="Designation">${option(0, 'All employees')}${designations.map(({ id, desig_name }) => option(id, desig_name))}</select
      ><button type="button" class="btn btn-quiet" data-does="usual" title="Start on this designation every time">Set Default</button>`
      }</div></div>
    <div class="waiter-ways"><button type="button" class="btn btn-quiet" data-does="none">Continue without ${word}</button
      >${!lacks('tableOrders') && html`<button type="button" class="btn btn-quiet" data-does="phones" title="Guests order from their phones with a PIN"><i class="bi bi-qr-code"></i> Open for QR</button>`}</div>
    <div class="waiter-cards" tabindex="-1"></div></div>`
}

const card = ({ id, name, phone, desig_name }: Waiter, chosen: boolean) =>
  html`<button type="button" class="waiter-card${chosen && ' own'}" data-waiter="${id}"${chosen && html` aria-current="true"`}><i>${firstLetter(name)}</i><b>${name}</b>${[desig_name, phone].map(text => text && html`<small>${text}</small>`)}</button>`

/**
 * Asks for the waiter of a party. Returns null for "no waiter", and undefined when the user goes back. `now`: the id of the present waiter. `openForPhones`:
 * called if the guests are to order by phone. When it returns true, the answer is also undefined.
 */
export function askWaiter(
  row: PartyRow,
  now: number | null | undefined,
  openForPhones: (row: PartyRow) => Promise<boolean>,
): Promise<Waiter | null | undefined> {
  return new Promise(done => {
    let designation = usualDesignation(dining.now)
    const template = document.createElement('template')
    template.innerHTML = markup(row, designation).text
    const panel = template.content.firstElementChild as HTMLElement
    const rows = keptRows(the('.waiter-cards', panel))
    const search = the<HTMLInputElement>('#waiterSearch', panel)

    function nothing() {
      const { waiters } = dining.now
      if (waiters.length === 0) return `No employees yet — add them in Masters → Employee, or continue without ${one}.`
      if (waitersFor(waiters, designation, '').length === 0) return `No employee has this designation. Choose another, or continue without ${one}.`
      return `No ${word} matches.`
    }
    function draw() {
      const found = waitersFor(dining.now.waiters, designation, search.value)
      rows.show(
        found.length > 0 ? found.map(waiter => [String(waiter.id), card(waiter, waiter.id === now)]) : [['', html`<p class="muted none">${nothing()}</p>`]],
      )
      const button = panel.querySelector<HTMLButtonElement>('[data-does=usual]')
      if (!button) return
      const isUsual = dining.now.default_desig_id === designation
      button.innerHTML = isUsual ? '<i class="bi bi-check2"></i> Default' : 'Set Default'
    }

    let answer: Waiter | null | undefined
    const close = floor.cover(panel, () => done(answer))
    const choose = (waiter: Waiter | null) => {
      answer = waiter
      close()
    }
    async function keepUsual() {
      const desig_id = designation
      const { success, message } = await ask('setDefaultWaiterDesignation', { desig_id })
      if (!success) return ui.alert('Not saved', message || 'Something went wrong')
      dining.now.default_desig_id = desig_id
      draw()
      ui.toast(`Default: ${the<HTMLSelectElement>('#waiterDesignation', panel).selectedOptions[0]!.text}`)
    }
    panel.addEventListener('click', ({ target }) => {
      const { does, waiter } = (target as Element).closest<HTMLElement>('[data-does], [data-waiter]')?.dataset ?? {}
      if (waiter) choose(dining.now.waiters.find(({ id }) => id === Number(waiter)) ?? null)
      if (does === 'none') choose(null)
      if (does === 'back') close()
      if (does === 'usual') void keepUsual()
      if (does === 'phones') void openForPhones(row).then(isOpened => isOpened && close())
    })
    search.addEventListener('input', draw)
    panel.querySelector('select')?.addEventListener('change', ({ target }) => {
      designation = Number((target as HTMLSelectElement).value)
      draw()
    })
    draw()
    search.focus()
  })
}
