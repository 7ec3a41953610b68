// Opening Balances: leads to the opening balances of each kind, for a company that kept its books elsewhere before.
import { show, the } from '../../toolkit/page/dom.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import './openings.css'

interface Card {
  title: string
  text: string
  /** Further words by which the search finds the card. */
  words: string
  icon: string
  screen: ScreenName
  type?: string
  key?: string
}
const card = (title: string, icon: string, text: string, words: string, screen: ScreenName, type?: string, key?: string): Card => ({
  title,
  icon,
  text,
  words,
  screen,
  type,
  key,
})

const sections: Record<string, Card[]> = {
  Parties: [
    card(
      'Debtors',
      'bi-arrow-down-left-circle',
      'What customers still had to pay, and their advances',
      'customer sales receivable udhaar',
      'opening_import',
      'debtors',
      'D',
    ),
    card(
      'Creditors',
      'bi-arrow-up-right-circle',
      'What suppliers were still owed, and advances to them',
      'supplier vendor purchase payable',
      'opening_import',
      'creditors',
      'C',
    ),
  ],
  'Assets and liabilities': [
    card('Fixed Assets', 'bi-building', 'Furniture, machines, computers', 'block machinery vehicle', 'opening_accounts', 'fixed_assets'),
    card('Current Assets', 'bi-cash-stack', 'Cash, bank accounts, input GST', 'cash bank balance deposit gst', 'opening_accounts', 'current_assets'),
    card(
      'Liabilities',
      'bi-journal-minus',
      'Taxes, salaries and dues to be paid, overdrawn accounts',
      'gst payable salary pf esi bank overdraft',
      'opening_accounts',
      'liabilities',
    ),
    card('Stock', 'bi-boxes', 'Quantities of each product', 'inventory goods product', 'opening_stock'),
  ],
  Owners: [
    card('Capital & Loans', 'bi-bank2', 'Whose capital it is, and loans that were open', 'investor partner lender borrowing', 'opening_invest'),
    card('Owners Fund', 'bi-safe', 'Reserves and funds of the owners', 'reserve surplus', 'opening_accounts', 'owner_fund'),
  ],
  'All else': [
    card('Data Import', 'bi-file-earmark-arrow-up', 'Wages owed, and expenses of a year that began elsewhere', 'salary employee expense excel', 'data-import'),
  ],
}

show(html`<div class="page-head"><h1>Opening Balances</h1><input type="search" class="form-control list-search" id="cardSearch" placeholder="Search" autocomplete="off"></div>
  ${Object.entries(sections).map(
    ([name, cards]) =>
      html`<section class="opening-cards"><h2>${name}</h2><div>${cards.map(
        ({ title, text, words, icon, screen, type, key }) =>
          html`<a class="sheet opening-card" href="/${screen}${type && `?type=${type}`}" data-words="${`${words} ${title} ${text}`.toLowerCase()}" data-card="${title}"
              ><i class="bi ${icon}"></i><span><b>${title}</b><small class="muted">${text}</small></span>${key && html`<kbd>Alt+${key}</kbd>`}</a>`,
      )}</div></section>`,
  )}<p class="muted" id="noCards" hidden>No opening balance matches this search.</p>`)

const soon =
  'This opening balance module is being updated and will be available soon. Debtors, Creditors, Fixed Assets, Current Assets, Liabilities and Stock are ready to use.'
for (const { title, screen } of Object.values(sections).flat())
  if (!isBuilt(screen))
    the(`[data-card="${title}"]`).addEventListener('click', event => {
      event.preventDefault()
      void ui.alert(`${title} — In development`, soon, 'info')
    })

const search = the<HTMLInputElement>('#cardSearch')
search.addEventListener('input', () => {
  const term = search.value.trim().toLowerCase()
  for (const card of document.querySelectorAll<HTMLElement>('.opening-card')) card.hidden = !card.dataset.words!.includes(term)
  for (const section of document.querySelectorAll<HTMLElement>('.opening-cards')) section.hidden = !section.querySelector('.opening-card:not([hidden])')
  the('#noCards').hidden = document.querySelector('.opening-card:not([hidden])') !== null
})
addKeys([
  { key: 'Alt+D', label: 'Debtors', group: 'Go to', act: '[data-card=Debtors]:not([hidden])' },
  { key: 'Alt+C', label: 'Creditors', group: 'Go to', act: '[data-card=Creditors]:not([hidden])' },
  { key: 'Alt+F', label: 'Search', act: '#cardSearch' },
])
