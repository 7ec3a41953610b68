// The Theme section of Settings: the user's own pictures as a background for Home, or for every screen. They stay on this PC.
import type { HomeThemes } from '../../frame/operations.ts'
import { pictureExtensions, tonesOf } from '../../frame/rules/theme.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { dataUrl } from '../../toolkit/page/data-url.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { drawnAt, readPicture } from '../../toolkit/page/picture-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { fitted } from '../../toolkit/rules/pictures.ts'
import { settingsPage } from './settings-page.ts'
import './themes.css'

const LARGEST = 25 * 1024 * 1024
/** In pixels and in bytes. A larger picture would only slow down every page, so it is made smaller. */
const LONGEST_SIDE = 1920
const HEAVIEST = 2 * 1024 * 1024
const QUALITY = 0.82
/** The width of the small copy from which the tones are taken, in pixels. */
const SAMPLE = 32

const say = (words: string) => void Object.assign(ui.toast(words, 'success', '', 1400).style, { background: '#1f3348', color: '#eef2f6' })

const card = (id: string, name: string, isSelected: boolean, look: unknown) => html`<div class="theme-card${isSelected && ' selected'}">
<button type="button" data-theme="${id}" aria-pressed="${String(isSelected)}">${look}<span>${name}</span><i class="bi bi-check-circle-fill"></i></button>
${id !== 'default' && html`<button type="button" class="take-away" data-remove="${id}" title="Remove ${name}"><i class="bi bi-x-lg"></i></button>`}</div>`

const cards = ({
  selected,
  themes,
}: HomeThemes) => html`${card('default', 'Default', selected === 'default', html`<span class="plain"><i></i><i></i><i></i></span>`)}
${themes.map(({ id, name, url }) => card(id, name, id === selected, html`<img src="${url}" alt="">`))}`

/** Returns a picture as the host keeps it, with its tones; undefined when the file is no picture, or too large. */
async function prepared(file: File) {
  const extension = file.name.split('.').pop()!.toLowerCase()
  if (file.size > LARGEST || !pictureExtensions.includes(extension)) return
  const picture = await readPicture(file).catch(() => undefined)
  if (!picture) return
  const small = { width: SAMPLE, height: Math.max(Math.round((picture.height * SAMPLE) / picture.width), 1) }
  const { data } = drawnAt(picture, small).getContext('2d')!.getImageData(0, 0, small.width, small.height)
  const tones = tonesOf(data)
  if (Math.max(picture.width, picture.height) <= LONGEST_SIDE && file.size <= HEAVIEST) return { tones, extension, picture: await dataUrl(file) }
  const reduced = drawnAt(picture, fitted(picture.width, picture.height, LONGEST_SIDE), '#fff')
  return { tones, extension: 'jpg', picture: reduced.toDataURL('image/jpeg', QUALITY) }
}

function placed(part: HTMLElement, known: HomeThemes) {
  const grid = the('.theme-cards', part)
  const picker = the<HTMLInputElement>('input', part)
  const draw = (themes: HomeThemes) => {
    known = themes
    grid.innerHTML = cards(themes).text
  }
  const nameOf = (id: string) => known.themes.find(theme => theme.id === id)?.name ?? 'Default'
  draw(known)

  async function select(id: string) {
    const { success, ...themes } = await ask('home-theme:select', id)
    if (!success) return ui.alert('Error', 'Could not apply theme', 'error')
    draw(themes)
    grid.querySelector<HTMLElement>(`[data-theme="${id}"]`)?.focus()
    say(`${nameOf(id)} applied to Home page`)
  }

  async function remove(id: string) {
    const sure = { title: `Remove ${nameOf(id)}?`, text: "The image is deleted from this computer's theme folder.", yes: 'Remove', no: 'Cancel', loses: true }
    if (!(await ui.ask(sure))) return
    const { success, ...themes } = await ask('home-theme:delete', id)
    if (!success) return ui.alert('Error', 'Could not remove theme', 'error')
    draw(themes)
    the('.selected button', grid).focus()
  }

  const add = once(async (files: File[]) => {
    const skipped: string[] = []
    let [added, failed] = [0, false]
    await ui.busy('Reading the pictures…', async () => {
      for (const file of files) {
        const picture = await prepared(file)
        if (!picture) {
          skipped.push(file.name)
          continue
        }
        const { success, ...themes } = await ask('home-theme:add', picture)
        if (success) {
          added++
          draw(themes)
        } else failed = true
      }
    })
    if (added > 0) say(`${added} image${added > 1 ? 's' : ''} added. Click one to apply it`)
    if (skipped.length > 0) await ui.alert('Some files skipped', `Not an image, or larger than 25 MB: ${skipped.join(', ')}`, 'info')
    if (failed) await ui.alert('Error', 'Could not add images', 'error')
  })

  part.addEventListener('click', ({ target }) => {
    const { theme, remove: gone } = (target as Element).closest('button')?.dataset ?? {}
    if (theme) void select(theme)
    else if (gone) void remove(gone)
    else if ((target as Element).closest('[data-add]')) picker.click()
  })
  picker.addEventListener('change', async () => {
    const files = [...picker.files!]
    picker.value = '' // so that the same file can be chosen again
    if (files.length === 0) return
    const button = the<HTMLButtonElement>('[data-add]', part)
    button.disabled = true
    await add(files).finally(() => {
      button.disabled = false
      button.focus() // a disabled button loses the cursor
    })
  })
}

settingsPage.on(async ({ parts, preferences }) => {
  const themes = await ask('home-theme:get')
  parts.push({
    section: 'theme',
    markup: html`<div class="setting" title="On this PC: a picture of your own."><label>Background of the Home page</label><small>On this PC: a picture of your own.</small>
<button type="button" class="btn btn-quiet" data-add><i class="bi bi-plus-lg"></i> Add images</button></div>
<div class="theme-cards"></div><input type="file" accept="${pictureExtensions.map(extension => `.${extension}`).join()}" multiple hidden>`,
    placed: part => placed(part, themes),
  })
  preferences.push({
    id: 'home_theme_apply_all',
    section: 'theme',
    label: 'Apply Theme Background to Entire App',
    about: 'the picture stands behind every screen.',
    value: themes.applyAll,
    async save(on) {
      const { success, applyAll, selected } = await ask('home-theme:set-apply-all', on)
      if (!success) throw new Error('Could not change this option')
      say(
        !applyAll
          ? 'Theme background on Home page only'
          : selected === 'default'
            ? 'On. Select a theme image above to see it'
            : 'Theme background applied to entire app',
      )
      return applyAll
    },
  })
})
