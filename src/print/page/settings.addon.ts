// What printing adds to Settings: the template with a look at each, and how this PC prints.
import { settingsPage } from '../../organisation/page/settings-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import type { PrintReply } from '../operations.ts'
import { languages, type PrintSettings, THERMAL_PAPER_SIZES, type ThermalFont } from '../rules/roll.ts'
import { showSample, templateCards } from './template-cards.ts'

const widths = Object.fromEntries(THERMAL_PAPER_SIZES.map(size => [size, `${size} mm`]))
const fonts: Record<ThermalFont, string> = { classic: "The printer's own", modern: 'Modern' }

const setters = {
  preview: 'set-invoice-print-preview',
  printerMode: 'set-invoice-thermal-printer-mode',
  paperSize: 'set-invoice-thermal-paper-size',
  font: 'set-invoice-thermal-font',
} as const

/** Saves a setting of this PC and returns its value, which may differ from the one asked for. */
async function keep<Name extends keyof PrintSettings>(name: Name, value: unknown) {
  const { success, error, ...kept }: PrintReply & Partial<PrintSettings> = await ask(setters[name as 'font'], value)
  if (!success) throw new Error(error)
  return kept[name] as PrintSettings[Name]
}

settingsPage.on(async ({ choices, preferences }) => {
  const [cards, settings] = await Promise.all([templateCards('template_id'), ask('get-print-settings')])
  choices.template_id = cards
  if (!settings) return
  const { preview, printerMode, paperSize, font } = settings
  preferences.push(
    {
      id: 'printPreview',
      section: 'template',
      label: 'Show Invoice Print Preview',
      about: 'bills open as a PDF instead of going to the printer.',
      value: preview,
      save: value => keep('preview', value),
    },
    {
      id: 'thermalPrinterMode',
      section: 'template',
      label: 'Receipt Printer',
      about: 'how it takes receipts and kitchen tickets. Most speak ESC/POS.',
      value: printerMode,
      options: languages,
      save: value => keep('printerMode', value),
    },
    {
      id: 'thermalPaperSize',
      section: 'template',
      label: 'Thermal Receipt Paper Size',
      about: 'the width of its roll.',
      value: paperSize,
      options: widths,
      save: value => keep('paperSize', value),
    },
    {
      id: 'thermalFont',
      section: 'template',
      label: 'Thermal Receipt Font',
      about: "the printer's own letters print fastest.",
      value: font,
      options: fonts,
      save: value => keep('font', value),
    },
  )
})

document.addEventListener('click', ({ target }) => {
  const card = (target as Element).closest('.settings .template-card')
  if (card && !(target instanceof HTMLInputElement)) showSample(the('.template-sheet', card)) // the radio button hears of the same click
})
