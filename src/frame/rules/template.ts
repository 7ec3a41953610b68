// The one template of every page. Title bar and menu are in it, so that the first paint has them; screens put their markup into <main>.
import { asMarkup, html, type Markup } from '../../toolkit/rules/html.ts'
import { menuGroups, type ScreenName, screenAt, screens } from '../../toolkit/rules/screens.ts'
import { firstScripts } from './first-scripts.ts'
import { hrFirstScript, hrFrame } from './hr-frame.ts'
import { logo } from './logo.ts'
import { menuAccess } from './menu-access.ts'

interface Entry {
  name: ScreenName
  title: string
  menu: number
}

/** Returns the menu's groups, each with those of its pages that are `built`. */
const offered = (built: ReadonlySet<string>) =>
  menuGroups
    .map(group => ({
      group,
      entries: (Object.keys(screens) as ScreenName[])
        .filter(name => screens[name].group === group && built.has(name))
        .map((name): Entry => ({ name, title: screens[name].title, menu: screens[name].menu! })),
    }))
    .filter(({ entries }) => entries.length > 0)
type Menu = ReturnType<typeof offered>

/** The names by which add-ons find entries of the menu, where these aren't the names of the screens. */
const menuKeys: { [name in ScreenName]?: string } = { reserve_fund: 'reserveFund', reserve_fund_master: 'reserveFundMaster', unmapped_particulars: 'unmapped' }

/** Returns an entry of the menu. An entry that needs a right, or is for some businesses only, stays locked or hidden until both are known. */
const link = ({ name, title, menu }: Entry, here: string, look: string) => {
  const state = [name === here && 'active', menuAccess(menu, []) === 'locked' && 'menu-locked', screens[name].only && 'menu-other-business']
  return html`<li><a class="${[look, ...state].filter(Boolean).join(' ')}" href="/${name}" data-menu="${menuKeys[name] ?? name}" data-menu-stid="${menu}"
>${title}<i class="bi bi-lock lock-icon"></i></a></li>`
}

const titleBar = (built: ReadonlySet<string>) => html`<div class="custom-titlebar" id="customTitlebar">
<b class="brand">Nivra</b><span class="company" id="navbarTitle"></span><span class="company" id="activeYear"></span><span id="inDoubt" role="status"></span>
<div class="action-buttons">
<button class="icon-btn" id="stickyBtn" title="Sticky notes (Alt+Shift+N)"><i class="bi bi-sticky"></i><span class="icon-badge" id="stickyBadge" hidden></span></button>
<button class="icon-btn" id="bellBtn" title="What's New (Alt+Shift+W)"><i class="bi bi-megaphone"></i><span class="icon-badge" id="releaseBadge" hidden></span></button>
<button class="icon-btn" id="calculatorBtn" title="Calculator (Alt+Shift+C)"><i class="bi bi-calculator"></i></button>
${built.has('settings') && html`<button class="icon-btn" id="settingsTitlebarBtn" title="Settings (Alt+Shift+S)"><i class="bi bi-gear"></i></button>`}
<button class="icon-btn" id="netStatusBtn" title="Network"><i class="bi bi-wifi" id="netIcon"></i><span id="netSpeedBadge"></span></button>
<button class="icon-btn" id="logoutBtn" title="Log out"><i class="bi bi-box-arrow-right"></i></button>
</div></div>`

/** Add-ons of other makers find the lists of all groups by `qn-dropdown-menu`. */
const quickNavigation = (menu: Menu, here: string) => html`<nav class="modern-navbar" aria-label="Quick navigation">
<button class="quick-nav-item" id="menuBtn" title="Menu (Alt+M)" aria-controls="sidebarMenu" aria-expanded="false"><i class="bi bi-list"></i></button>
<button class="quick-nav-scroll" id="quickNavScrollLeft" title="Earlier (Alt+←)"><i class="bi bi-chevron-left"></i></button>
<div class="quick-nav-bar" id="quickNavBar">
<a class="quick-nav-item${here === 'home' && ' active'}" href="/home">Home</a>
${menu.map(
  ({ group, entries }) => html`<div class="quick-nav-item dropdown" data-group>
<button class="quick-nav-link${entries.some(({ name }) => name === here) && ' active'}" aria-expanded="false">${group}</button>
<ul class="dropdown-menu qn-dropdown-menu">${entries.map(entry => link(entry, here, 'dropdown-item'))}</ul></div>`,
)}
</div>
<button class="quick-nav-scroll" id="quickNavScrollRight" title="Later (Alt+→)"><i class="bi bi-chevron-right"></i></button>
</nav>`

/** All groups are closed but the one that the page belongs to. */
const sideMenu = (menu: Menu, here: string) => html`<nav class="side-menu sidebar" id="sidebarMenu" aria-label="Menu" inert>
<ul><li><a class="nav-link-item${here === 'home' && ' active'}" href="/home">Home</a></li>
${menu.map(({ group, entries }) => {
  const open = entries.some(({ name }) => name === here)
  return html`<li data-group><button class="sidebar-toggle" aria-expanded="${String(open)}">${group}<i class="bi bi-chevron-down"></i></button>
<ul${!open && html` hidden`}>${entries.map(entry => link(entry, here, 'nav-link-item'))}</ul></li>`
})}
</ul><footer class="muted">© <span id="year"></span> Nivra</footer></nav>`

/**
 * Returns a page's HTML. `built`: the names of all pages, for the menu. `parts`: the scripts that the page's script imports. `sheets`: the page's style sheets.
 */
export function pageTemplate(name: string, built: ReadonlySet<string>, parts: string[], sheets: string[]) {
  const screen = screenAt(name)
  const first = screen?.hr ? hrFirstScript : firstScripts[name]
  const frame = (): Markup => {
    if (screen?.hr) return hrFrame(name, built)
    const menu = offered(built)
    return html`<header class="frame" id="sidebar-container">${titleBar(built)}${quickNavigation(menu, name)}</header>${sideMenu(menu, name)}`
  }
  return html`<!doctype html>
<html lang="en-GB">
<head>
<meta charset="utf-8">
${first && html`<script>${asMarkup(first)}</script>`}
<title>${screen ? `${screen.title} · Nivra` : 'Nivra'}</title>
<link rel="icon" href="${logo}">
${sheets.map(sheet => html`<link rel="stylesheet" href="/${sheet}">`)}
<link rel="preload" as="font" type="font/woff2" href="/inter-latin-wght-normal.woff2" crossorigin>
${parts.map(part => html`<link rel="modulepreload" href="/${part}">`)}
<script type="module" src="/${name}.js"></script>
</head>
<body class="${screen?.hr && 'hr'}" data-screen="${name}" data-kind="${screen?.kind}" data-built="${[...built].join(' ')}">${!screen?.bare && frame()}<main class="page" id="page"></main></body>
</html>`.text
}
