// The frame of HR's pages: one navigation in place of menu and shortcut rail. The user's rights in HR arrive after the first paint, so the window's session
// storage keeps them for the next page.
import { html } from '../../toolkit/rules/html.ts'
import { type HrRight, hrGroups, type ScreenName, screens } from '../../toolkit/rules/screens.ts'

/** Fields of the session storage: the user's rights ("hr mgr view"), and whether the navigation is folded. */
export const remembered = { rights: 'hrRights', folded: 'hrFolded' } as const

/** The width in pixels below which the navigation is folded until the user unfolds it. */
export const roomy = 1000

/** Applies the kept rights and the fold before the page is drawn. */
export const hrFirstScript = `{const r=document.documentElement,s=sessionStorage;r.dataset.hr=s.${remembered.rights}||'';r.classList.toggle('hr-folded',(s.${remembered.folded}||+(innerWidth<${roomy}))==1)}`

const widest: (HrRight | undefined)[] = [undefined, 'view', 'mgr', 'hr', 'admin']

/**
 * Returns the markup of title bar and navigation for an HR page. `here`: the page's name. `built`: the names of all pages that exist. CSS hides links that the
 * user has no right to.
 */
export function hrFrame(here: string, built: ReadonlySet<string>) {
  const pages = (Object.keys(screens) as ScreenName[]).flatMap(name =>
    screens[name].hr && built.has(name) ? { name, ...screens[name], ...screens[name].hr } : [],
  )
  const groups = hrGroups.map(group => ({ group, entries: pages.filter(page => page.group === group) })).filter(({ entries }) => entries.length > 0)
  const { title, group, label } = pages.find(({ name }) => name === here)!
  const may = (right: HrRight | undefined) => right && html` data-right="${right}"`
  return html`<header class="custom-titlebar hr-frame" id="customTitlebar">
<b class="brand">Harlo</b><span class="company" id="tbOrg"></span><span id="inDoubt" role="status"></span>
<div class="action-buttons"></div><a class="way-out" id="backNivra" href="/home" title="Back to Nivra">← Nivra<span class="key">ALT+Q</span></a>
</header>
<nav class="hr-nav" id="nav" aria-label="HR">${groups.map(
    ({ group, entries }) =>
      html`${group !== 'Home' && html`<h2${may(widest.find(right => entries.some(entry => entry.right === right)))}>${group}</h2>`}${entries.map(
        ({ name, title, label = title, icon, letter, right }) =>
          html`<a href="/${name}" title="${label}"${name === here && html` class="active" aria-current="page"`}${may(right)}><i class="bi ${icon}"></i><span>${label}</span>${
            letter && html`<b>${letter}</b>`
          }${name === 'hr_approvals' && html`<span class="count" id="navApBdg" hidden></span>`}</a>`,
      )}`,
  )}</nav>
<div class="hr-head">
<button type="button" class="icon-btn" id="burger" title="Fold the navigation"><i class="bi bi-layout-sidebar"></i></button>
<h1 id="pgTitle">${title}</h1><span class="muted" id="pgCrumb">Harlo › ${group} › ${label ?? title}</span>
<div class="hr-search" data-right="view"><input type="search" class="form-control list-search" id="gSearch" placeholder="Employee, code or phone  (Ctrl+K)" aria-label="Employee, code or phone" autocomplete="off"></div>
${built.has('hr_approvals') && html`<a class="icon-btn" id="btnApprovals" href="/hr_approvals" title="Approvals" data-right="mgr"><i class="bi bi-check2-square"></i><span class="icon-badge" id="apDot" hidden></span></a>`}
<button type="button" class="icon-btn" id="btnNotif" title="Notifications" aria-expanded="false"><i class="bi bi-bell"></i><span class="icon-badge" id="ntDot" hidden></span></button>
<button type="button" class="icon-btn" id="btnHelp" title="Keys (F1)"><i class="bi bi-keyboard"></i></button>
<div class="me"><span id="meAv"></span><span id="meName"></span><small id="meRole"></small></div>
</div>`
}
