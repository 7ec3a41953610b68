// The older settings screen: how bills are laid out, sent and worded, one section at a time. It saves its own nine settings and leaves all others alone.
import { type SettingName, settings, settingsSavedAt } from '../../core/rules/settings.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { richBox, richValue } from '../../toolkit/page/rich-box.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { showSample, templateCards } from './template-cards.ts'
import '../../organisation/page/settings.css'
import './settings-old.css'

/** The text that an editor starts with, until the company has written its own. */
const texts = {
  whatsapp_rtf: 'Hello {name}, your invoice is ready.',
  terms_rtf: 'Please read and accept the terms and conditions.',
  quotation_terms_rtf: 'Quotation terms...',
} as const
const switches = ['send_whatsapp', 'use_invoice_terms', 'use_quotation_terms', 'send_pdf', 'send_email'] as const
type Text = keyof typeof texts
type Switch = (typeof switches)[number]
const textNames = Object.keys(texts) as Text[]

const choice = (name: Switch, label = settings[name].label) =>
  html`<fieldset class="setting switch-pair"><legend>${label}</legend>${[
    ['1', 'Yes'],
    ['0', 'No'],
  ].map(([value, word]) => html`<label><input class="form-check-input" type="radio" name="${name}" value="${value}"> ${word}</label>`)}</fieldset>`
const editor = (name: Text) =>
  html`<div class="setting rich" data-under="${settings[name].under}">${richBox(name, settings[name].label!, name === 'quotation_terms_rtf' ? '' : settings[name].hint, held[name])}</div>`

// The screen needs the company's settings first: a save without them would write the usual ones over the company's.
const [{ data }, cards] = await Promise.all([needed(must('getSettings')), templateCards('template')])
const held = Object.fromEntries(await Promise.all(textNames.map(async name => [name, await richText(data[name] || texts[name])] as const)))
const sections = {
  template: ['Invoice Template', html`<div class="setting">${cards}</div>`],
  whatsapp: ['WhatsApp Message', html`${choice('send_whatsapp')}${editor('whatsapp_rtf')}`],
  terms: ['Invoice Terms', html`${choice('use_invoice_terms')}${editor('terms_rtf')}`],
  quotation: ['Quotation Terms', html`${choice('use_quotation_terms')}${editor('quotation_terms_rtf')}`],
  options: ['Other Options', html`${choice('send_pdf', 'Send PDF')}${choice('send_email')}`],
} as const

show(html`<form class="settings" id="settingsForm"><div class="page-head"><h1>Settings</h1></div>
<nav class="tabs" aria-label="Settings">${Object.entries(sections).map(([name, [title]]) => html`<button type="button" class="tab" data-section="${name}">${title}</button>`)}</nav>
${Object.entries(sections).map(([name, [, markup]]) => html`<section class="sheet panel-body" id="${name}Section">${markup}</section>`)}
<footer class="form-foot"><button class="btn btn-primary" id="saveBtn">Save settings <span class="key">ALT+S</span></button></footer></form>`)
const form = the<HTMLFormElement>('#settingsForm')

function open(wanted: string) {
  for (const name of Object.keys(sections)) the(`#${name}Section`).hidden = name !== wanted
  for (const tab of form.querySelectorAll<HTMLElement>('.tab')) tab.classList.toggle('active', tab.dataset.section === wanted)
}

const chosen = (name: string) => form.querySelector<HTMLInputElement>(`[name=${name}]:checked`)?.value
function choose(name: string, value: string) {
  const box = form.querySelector<HTMLInputElement>(`[name=${name}][value="${CSS.escape(value)}"]`)
  if (box) box.checked = true
}
/** An editor shows only while its switch is on; what is in it stays. */
function followSwitches() {
  for (const under of form.querySelectorAll<HTMLElement>('[data-under]')) under.hidden = chosen(under.dataset.under!) !== '1'
}

choose('template', data.template_id || '1')
for (const name of switches) choose(name, data[name] || '0')
followSwitches()
open('template')

form.addEventListener('change', followSwitches)
form.addEventListener('click', ({ target }) => {
  const { section } = (target as Element).closest<HTMLElement>('.tab')?.dataset ?? {}
  if (section) open(section)
  const sheet = (target as Element).closest<HTMLElement>('.template-sheet')
  if (sheet) showSample(sheet)
})
form.addEventListener('submit', async event => {
  event.preventDefault()
  const template_id = chosen('template')
  if (!template_id) return ui.alert('Error', 'Please select a template', 'error')
  const record: Partial<Record<SettingName, string>> = { template_id }
  for (const name of textNames) record[name] = richValue(the(`#${name}`))
  for (const name of switches) record[name] = chosen(name) ?? '0'
  try {
    await ui.busy('Saving…', () => must('saveSettings', record))
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    return ui.alert('Error', error.saysNo ? 'Failed to save settings' : 'Something went wrong', 'error')
  }
  keepText(settingsSavedAt, String(Date.now())) // screens that keep a setting read it again
  ui.toast('Saved', 'success', 'Settings updated successfully')
})
