// The tabs beside the title of a pending list: they lead to other screens, or show another kind of documents on the same one.
import { myPages } from '../../frame/page/my-pages.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { orgTypes, type ScreenName, screenAt } from '../../toolkit/rules/screens.ts'

const addTabs = (tabs: readonly Markup[]) => the('.page-head h1').insertAdjacentHTML('afterend', html`<div class="tabs">${tabs}</div>`.text)

/** Adds tabs that lead to other screens. Screens that the company doesn't use, or that the user may not open, get none. */
export async function addScreenTabs(tabs: readonly [screen: ScreenName, name: string][]) {
  const here = document.body.dataset.screen
  const screens = tabs.filter(([name]) => isBuilt(name))
  if (screens.length < 2) return
  addTabs(
    screens.map(
      ([name, text]) => html`<a class="tab ${name === here && 'active'}" href="/${name}"${screenAt(name)?.only && name !== here && html` hidden`}>${text}</a>`,
    ),
  )
  const others = [...document.querySelectorAll<HTMLElement>('.tabs a:not(.active)')]
  const [{ org_type }, open] = await Promise.all([ask('getOrganisation'), myPages()])
  for (const tab of others) {
    const name = tab.getAttribute('href')!.slice(1) as ScreenName
    tab.hidden = !open.has(name) || screenAt(name)!.only?.some(type => orgTypes[type] === org_type) === false
  }
  the('.tabs').hidden = others.every(tab => tab.hidden)
}

/** Adds a tab for each kind of documents that has one. A press on the tab calls `choose`. Returns a function that marks the tab of a kind. */
export function addKindTabs<Kind extends { tab?: [name: string, key: string] }>(kinds: readonly Kind[], choose: (kind: Kind) => unknown) {
  const tabs = kinds.flatMap(({ tab }, place) => (tab ? html`<button type="button" class="tab" data-tab="${place}" tabindex="-1">${tab[0]}</button>` : []))
  if (tabs.length > 0) addTabs(tabs)
  const buttons = [...document.querySelectorAll<HTMLElement>('[data-tab]')]
  const kindOf = (button: HTMLElement) => kinds[Number(button.dataset.tab)]!
  for (const button of buttons) button.addEventListener('click', () => void choose(kindOf(button)))
  return (kind: Kind) => {
    for (const button of buttons) button.classList.toggle('active', kindOf(button) === kind)
  }
}
