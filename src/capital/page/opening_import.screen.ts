// Enters what customers and suppliers owed or had paid in advance before the books began here, typed or from a workbook.
import { carriedText } from '../../masters/rules/party-opening.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { openingList } from '../../toolkit/page/opening-list.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import type { OpeningParty } from '../operations.ts'
import {
  hasOpening,
  type PartyItem,
  type PartyKind,
  type PartyLine,
  partyKinds,
  partyLines,
  partySummary,
  partyToImport,
  totalsOf,
  typedOpening,
  whyLocked,
} from '../rules/opening-parties.ts'
import { carriedOver, carriedWarning, mayEnter, openingDate, openingKeys } from './opening-date.ts'
import './openings.css'

const kind: PartyKind = new URLSearchParams(location.search).get('type') === 'creditors' ? 'creditors' : 'debtors'
const other = kind === 'debtors' ? 'creditors' : 'debtors'
const { title, subtitle, head, about } = partyKinds[kind]
const readParties = () => must('getImportSimple', { type: kind })
/** The parties. They are asked for first, to arrive while the page is built. */
let first: ReturnType<typeof readParties> | undefined = readParties()
first.catch(() => {}) // the list shows the error
const isOpen = await mayEnter()
document.title = title

const badge = (word: 'Dr' | 'Cr', amount = 0, used = 0) => {
  const side = word === 'Dr' ? 'Debit' : 'Credit'
  const tip = used ? 'Already used (receipt / payment / adjustment) — cannot be changed' : `Opening already imported — a new ${side} replaces it`
  return (
    amount > 0 &&
    html`<span class="badge-soft ${Boolean(used) && 'off'}" title="${tip}">${Boolean(used) && html`<i class="bi bi-lock"></i> `}${word} ${money(amount)}</span> `
  )
}

const page = openingList<OpeningParty, 'debit' | 'credit', PartyItem, PartyLine>({
  title,
  beside: html`<nav class="tabs" aria-label="Side">${(['debtors', 'creditors'] as const).map(
    one => html`<a class="tab ${one === kind && 'active'}" href="/opening_import?type=${one}">${one === 'debtors' ? 'Debtors' : 'Creditors'}</a>`,
  )}</nav>${openingDate.markup}`,
  about: html`<p class="opening-about"><span class="muted">${subtitle}</span> ${about}</p>`,
  looksOnly: !isOpen,
  record: ({ id }) => `party:${id}`,
  boxes: {
    debit: { says: 'Debit', hint: () => '0.00', locked: party => whyLocked(party, 'debit') },
    credit: { says: 'Credit', hint: () => '0.00', locked: party => whyLocked(party, 'credit') },
  },
  // An amount on one side empties the other.
  follow: (texts, name) => ((readAmount(texts[name]) ?? 0) > 0 ? { [name === 'debit' ? 'credit' : 'debit']: '' } : undefined),
  list: {
    words: ({ cus_name, cus_phone, gst_num }) => `${cus_name} ${cus_phone ?? ''} ${gst_num ?? ''}`.replace(/\s+/g, ' ').toLowerCase(),
    name: ({ cus_name }) => cus_name,
    empty: 'No parties found. Add customers / suppliers in Customer Master first.',
    unfound: 'No parties match this search.',
    loading: 'Loading parties...',
    notRead: 'Could not load parties',
  },
  columns: box => [
    { name: 'cus_name', head, rest: true },
    { name: 'cus_phone', head: 'Phone', spare: true },
    { name: 'gst_num', head: 'GSTIN', spare: true, show: ({ gst_num }) => (gst_num && gst_num !== '0' ? gst_num : '') },
    {
      name: 'existing',
      head: 'Existing Opening',
      value: ({ op_dr, op_cr = 0 }) => op_dr || -op_cr,
      show: party =>
        hasOpening(party)
          ? html`${badge('Dr', party.op_dr, party.op_dr_used)}${badge('Cr', party.op_cr, party.op_cr_used)}`
          : party.carried
            ? carriedOver(carriedText(party.carried))
            : html`<span class="muted">—</span>`,
    },
    ...(isOpen
      ? [
          { name: 'debit', head: 'Debit ₹', ...box('debit') },
          { name: 'credit', head: 'Credit ₹', ...box('credit') },
        ]
      : []),
  ],
  hasOpening,
  read() {
    const parties = first ?? readParties()
    first = undefined
    return parties
  },
  entry: typedOpening,
  figures(parties, items) {
    const { debit, credit } = totalsOf(items)
    const opened = parties.filter(hasOpening).length
    return html`<b>${grouped(parties.length)}</b> ${parties.length === 1 ? 'party' : 'parties'} · <b>${grouped(opened)}</b> with an opening · <b>${grouped(items.length)}</b> entered:
      Debit <b>₹${money(debit)}</b> · Credit <b>₹${money(credit)}</b>`
  },
  stops: openingDate.isMissing,
  texts: {
    bad: ['Check amounts', html`Invalid / negative amount, or both Debit and Credit entered, for:<br>`],
    nothing: 'Enter a Debit or Credit amount for at least one party.',
    question: 'Save opening balance?',
    saving: 'Saving opening balance...',
    notSaved: 'Could not save the opening balance.',
    search: 'Name, phone or GSTIN',
    rows: ['Party', 'parties'],
  },
  question(items) {
    const known = items.filter(({ party }) => hasOpening(party)).length
    const carried = items.filter(({ party }) => party.carried).length
    const { debit, credit } = totalsOf(items)
    const text = html`Date: <b>${dashedDay(openingDate.value())}</b><br>Parties: <b>${items.length}</b><br>Total Debit: <b>₹ ${money(debit)}</b><br>Total Credit: <b>₹ ${money(credit)}</b>${
      known > 0 &&
      html`<br><span class="warn">⚠ ${counted(known, 'party already has', 'parties already have')} an opening.</span><br>The new amount <b>replaces</b> the old opening — Debit or Credit, the other side becomes 0.`
    }${carriedWarning(carried > 0 && counted(carried, 'party has', 'parties have'))}`
    return { text, warns: known + carried > 0 }
  },
  save: items =>
    ask(kind === 'debtors' ? 'importDebtorsOpening' : 'importCreditorsOpening', { entry_date: openingDate.value(), rows: items.map(partyToImport) }),
  saved: items => `Opening balance saved for ${counted(items.length, 'party', 'parties')}.`,
  lasts: { saved: 1500 },
  sheet: {
    async template(parties) {
      const names = parties.flatMap(({ cus_name }) => cus_name || [])
      const reply = await ask(kind === 'debtors' ? 'downloadDebtorsTemplate' : 'downloadCreditorsTemplate', { names })
      return { ...reply, canceled: !reply.success && !reply.message }
    },
    filled: parties => (parties.length > 0 ? 'All your party names are filled in — just enter Debit / Credit and import it back.' : ''),
    typed: ['Unsaved amounts', count => `amounts for ${counted(count, 'party', 'parties')}`],
    read(cells, parties) {
      const { lines, withoutAmount } = partyLines(kind, cells, parties)
      const items = lines.flatMap(({ item }) => item ?? [])
      const shown = (amount: number | null) => (amount === null ? html`<span class="bad">?</span>` : money(amount))
      return {
        title: title,
        columns: [
          { name: 'name', head, rest: true, show: ({ name }) => name || html`<span class="muted">(empty)</span>` },
          { name: 'debit', head: 'Debit', kind: 'amount', show: ({ debit }) => shown(debit) },
          { name: 'credit', head: 'Credit', kind: 'amount', show: ({ credit }) => shown(credit) },
        ],
        lines,
        items,
        summary: partySummary(lines, withoutAmount),
        note:
          items.length > 0 && items.length < lines.length
            ? 'Rows with errors will be skipped. Fix them in Excel and import again later.'
            : `Opening Date: ${dashedDay(openingDate.value())}`,
        empty: 'No rows with an amount were found in this file.',
      }
    },
  },
  keys: [...openingKeys, { key: 'Alt+L', label: 'Debtors / Creditors', group: 'Go to', act: () => go('opening_import', { type: other }) }],
})
await Promise.all([openingDate.placed(), page.load()])
if (isOpen) document.querySelector<HTMLElement>('#tableBody input:enabled')?.focus()
