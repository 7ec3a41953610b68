// The settings of the company, which are saved together, and those of this PC. The screen also opens in a panel over other screens.
import { heldOf, type Section, type Setting, type SettingName, sections, settingNames, settings, settingsSavedAt } from '../../core/rules/settings.ts'
import { logout } from '../../frame/page/title-bar.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { hasCloud, lacked } from '../../toolkit/page/lacks.ts'
import { richBox, richValue, showRich } from '../../toolkit/page/rich-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { offWithout } from '../../toolkit/rules/cloud-only.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type Preference, type SettingsPage, settingsPage } from './settings-page.ts'
import './themes.ts'
import { installSearch, installSections, openSection } from './settings-sections.ts'
import './settings.css'

type Values = Partial<Record<SettingName, string>>

const page: SettingsPage = { choices: {}, preferences: [], parts: [] }
await settingsPage.run(page)

const off = offWithout(lacked)
/** The company's settings that have an effect here, and a control. */
const offered = settingNames.filter(name => settings[name].label && !off.includes(name) && (settings[name].kind !== 'choice' || page.choices[name]))

const words = (id: string, label = '', about = '') => html`<label for="${id}">${label}</label>${about && html`<small>${about}</small>`}`
const toggle = (id: string) => html`<span class="form-check form-switch"><input class="form-check-input" type="checkbox" role="switch" id="${id}"></span>`

function row(name: SettingName) {
  const { kind, label, about, aboutAlone = about, under, hint } = settings[name]
  const control: Markup | undefined = kind === 'switch' ? toggle(name) : kind === 'rich' ? richBox(name, label!, hint) : page.choices[name]
  const says = hasCloud ? about : aboutAlone
  return html`<div class="setting ${kind}" data-under="${under}" title="${says}">${words(name, label, says)}${control}</div>`
}
function preference(one: Preference) {
  const { id, label, about } = one
  const select =
    'options' in one &&
    html`<select class="form-select" id="${id}">${Object.entries(one.options).map(([value, name]) => html`<option value="${value}">${name}</option>`)}</select>`
  const says = `On this PC: ${about}`
  return html`<div class="setting ${select ? 'choice' : 'switch'}" data-no-unsaved title="${says}">${words(id, label, says)}${select || toggle(id)}</div>`
}

function rowsOf(section: Section) {
  const own = offered.filter(name => settings[name].section === section)
  const groups = [...new Set(own.map(name => settings[name].group))]
  return [
    ...groups.map(group => html`${group && html`<h2>${group}</h2>`}${own.filter(name => settings[name].group === group).map(row)}`),
    ...page.parts.filter(part => part.section === section).map(({ markup }) => html`<div class="own-part" data-no-unsaved>${markup}</div>`),
    ...page.preferences.filter(preference => preference.section === section).map(preference),
  ]
}
const shown = (Object.keys(sections) as Section[]).map(section => ({ section, rows: rowsOf(section) })).filter(({ rows }) => rows.length > 0)

show(html`<form class="settings" id="settingsForm">
<header><div class="page-head"><h1>Settings</h1><input class="form-control" type="search" id="settingsSearch" placeholder="Search settings"></div>
<nav class="setting-tabs" aria-label="Settings">${shown.map(({ section }) => html`<button type="button" data-tab="${section}">${sections[section]}</button>`)}<i id="tabIndicator"></i></nav></header>
<div class="bad" id="settingsUnread" hidden><span></span><button type="button" class="btn btn-quiet">Try again</button></div>
<div id="settingsBody" hidden>${shown.map(
  ({
    section,
    rows,
  }) => html`<section class="sheet" id="${section}Section"><button type="button" class="panel-head">${sections[section]}<i class="bi bi-chevron-down"></i></button>
<div class="panel-body">${rows}</div></section>`,
)}</div>
<footer class="form-foot" hidden><button type="button" class="btn gives-up" id="settingsLogoutBtn">Log out</button><button class="btn btn-primary" id="saveBtn">Save settings <span class="key">ALT+S</span></button></footer></form>`)

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const form = the<HTMLFormElement>('#settingsForm')

/** Shows the value of a setting with several choices. A value that isn't among them leaves nothing chosen. */
function choose(name: SettingName, value: string) {
  for (const control of form.querySelectorAll<HTMLInputElement | HTMLSelectElement>(`[name=${name}]`)) {
    if (control instanceof HTMLSelectElement) control.value = value
    else control.checked = control.value === value
  }
}

/** Reads the value of a setting from its control; `put` shows it there. */
const taken: Record<Setting['kind'], (name: SettingName) => string> = {
  switch: name => (box(name).checked ? '1' : '0'),
  rich: name => richValue(box(name)),
  choice: name => String(new FormData(form).get(name) ?? ''),
  text: name => box(name).value,
}
const put: Record<Setting['kind'], (name: SettingName, value: string) => unknown> = {
  switch: (name, value) => (box(name).checked = value === '1'),
  rich: (name, value) => showRich(box(name), value),
  choice: choose,
  text: (name, value) => (box(name).value = value),
}
const collect = (): Values => Object.fromEntries(offered.map(name => [name, taken[settings[name].kind](name)]))

/** The values that the controls had when the settings were last read or saved; undefined before that. */
let before: Values | undefined

async function fill(record: Values) {
  await Promise.all(offered.map(name => put[settings[name].kind](name, heldOf(record, name))))
  before = collect()
  followSwitches()
}

/** Shows each text editor only while its switch is on. */
function followSwitches() {
  for (const under of form.querySelectorAll<HTMLElement>('[data-under]:not([data-under=""])')) under.hidden = !box(under.dataset.under!).checked
}

/** Reads the settings and shows them. If that fails the form stays hidden, for a save would replace the company's settings by the usual ones. */
async function load() {
  const unread = the('#settingsUnread')
  try {
    await fill((await must('getSettings')).data)
    unread.hidden = true
    the('#settingsBody').hidden = the('.form-foot').hidden = false
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    the('span', unread).textContent = `The settings could not be read: ${error.message}`
    unread.hidden = false
  }
}

/** Returns the value of a setting in a record. A switch that is missing there is off. */
const keptIn = (record: Values, name: SettingName) => heldOf(record, name) || (settings[name].kind === 'switch' ? '0' : '')

/** Saves what the user has changed. All else keeps its newest value, which others may have entered. Returns the settings that the server didn't store. */
async function save() {
  const entered = collect()
  const { data } = await must('getSettings')
  const record: Values = Object.fromEntries(offered.map(name => [name, entered[name] === before![name] ? keptIn(data, name) : entered[name]]))
  const { success, message } = await ask('saveSettings', record)
  if (!success) throw new Unanswered(message || 'The server refused them')
  keepText(settingsSavedAt, String(Date.now())) // makes screens that keep a setting read it again
  const now = await ask('getSettings')
  const isLost = (name: SettingName) =>
    settings[name].kind !== 'rich' && record[name] !== before![name] && (keptIn(now.data, name) || '0') !== (record[name] || '0')
  const lost = now.success ? offered.filter(isLost) : []
  await fill({ ...record, ...Object.fromEntries(lost.map(name => [name, keptIn(now.data, name)])) })
  return lost
}

form.addEventListener('submit', async event => {
  event.preventDefault()
  if (!before) return
  try {
    const lost = await ui.busy('Saving…', save)
    if (lost.length > 0) return ui.alert('Your company’s server doesn’t keep this', lost.map(name => settings[name].label).join(', '), 'info')
    ui.toast('Settings saved', 'success', 'An open screen follows them when it opens again.')
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('The settings were not saved', error.message, 'error')
  }
})
form.addEventListener('change', followSwitches)
focusFlow('#settingsForm', [{ at: '[type=checkbox], [type=radio]', Enter: box => void box.click() }]) // otherwise Enter would save the form
the('#settingsUnread button').addEventListener('click', load)
the('#settingsLogoutBtn').addEventListener('click', logout)
for (const one of page.preferences) {
  const own = the<HTMLInputElement | HTMLSelectElement>(`#${one.id}`)
  const keep = (kept: boolean | string) => (typeof kept === 'string' ? (own.value = kept) : ((own as HTMLInputElement).checked = kept))
  let { value } = one
  keep(value)
  own.addEventListener('change', async () => {
    try {
      value = 'options' in one ? await one.save(own.value) : await one.save((own as HTMLInputElement).checked)
      keep(value)
    } catch (error) {
      keep(value)
      await ui.alert('Error', (error as Error).message, 'error')
    }
  })
}

const parts = (Object.keys(sections) as Section[]).flatMap(section => page.parts.filter(part => part.section === section))
for (const [place, element] of form.querySelectorAll<HTMLElement>('.own-part').entries()) parts[place]!.placed(element)

installSections()
installSearch(box('settingsSearch'))
openSection(shown[0]!.section, false)
if (window.parent !== window) {
  const { closeSettingsPanel } = window.parent as unknown as { closeSettingsPanel: () => void }
  addKeys([{ key: 'Escape', act: () => closeSettingsPanel() }])
  addEventListener('focus', () => document.activeElement === document.body && box('settingsSearch').focus())
}
await load()
