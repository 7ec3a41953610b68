// Fills boxes as a user would, for checks that need a form with something in it.
import type { Page } from 'puppeteer-core'
import { gstin } from '../practice-cloud/gstin.ts'

const panAt = (place: number) => `AAGFD${String(5540 + place).padStart(4, '0')}B`

/** What is typed into a box whose name or label contains the word, by the `place` of the box. The first row counts that fits. */
const samples: [word: RegExp, text: string | ((place: number) => string)][] = [
  [/search/i, 'a'],
  [/hsn/i, '1006'],
  [/gst_?(in|num|no)|gstin/i, place => gstin('29', panAt(place))],
  [/\bpan\b|pan_?(no|num)/i, panAt],
  [/ifsc/i, 'HDFC0001234'],
  [/e-?mail/i, place => `asha${place}@example.com`],
  [/phone|mobile|whatsapp|contact/i, place => String(9845012345 + place)],
  [/pin ?code|\bpin\b|pincode/i, '560001'],
  [/vehicle/i, 'KA01AB1234'],
  [/account n/i, '50100012345678'],
  [/percent|%|rate|discount/i, '5'],
  [/year/i, '2026'],
]

interface Box {
  kind: 'text' | 'number' | 'date' | 'time' | 'choice' | 'switch'
  /** Its label, name and id, in which `samples` looks for a word. */
  words: string
  value: string
}

/** Returns what the control with the cursor is; undefined for buttons, and for boxes that nobody can type into. */
export const boxHere = (page: Page) =>
  page.evaluate((): Box | undefined => {
    const box = document.activeElement as HTMLInputElement
    if (!box.matches('input, select, textarea') || box.readOnly || box.matches('[type=file], [type=button], [type=submit]')) return
    const { id, name, placeholder, ariaLabel, type, inputMode, value, labels } = box
    const words = [labels?.[0]?.textContent, ariaLabel, placeholder, name, id].filter(Boolean).join(' ').replace(/\s+/g, ' ')
    const kinds: Record<string, Box['kind']> = { date: 'date', time: 'time', number: 'number', checkbox: 'switch', radio: 'switch', 'select-one': 'choice' }
    const isForSelect = (box.previousElementSibling as HTMLElement | null)?.dataset.ssEnhanced // the box of a select that is searched by typing
    return { kind: isForSelect ? 'choice' : (kinds[type] ?? (/decimal|numeric/.test(inputMode) ? 'number' : 'text')), words, value }
  })

/**
 * Fills the box with the cursor, unless it has a value already: takes the first suggestion where a list opens, and else types something likely. `place` makes
 * the amounts and texts of different boxes differ. Returns the value that the box has then.
 */
export async function fillHere(page: Page, place = 7) {
  const box = await boxHere(page)
  if (!box || box.value || box.kind === 'switch') return box?.value
  const told = samples.find(([word]) => word.test(box.words))?.[1]
  const sample = typeof told === 'function' ? told(place) : told
  if (box.kind === 'choice') {
    await page.keyboard.press('ArrowDown')
    if (await page.$('.suggest .suggest-row')) await page.keyboard.press('Enter')
  } else if (box.kind === 'date') await page.keyboard.type('24122026', { delay: 110 })
  else if (box.kind === 'time') await page.keyboard.type('1030', { delay: 110 })
  else {
    await page.keyboard.type(sample ?? (box.kind === 'number' ? String(place) : 'a'), { delay: 110 })
    await page.waitForNetworkIdle({ idleTime: 150, timeout: 2000 }).catch(() => {})
    const list = await page.$('.suggest .suggest-row')
    if (list) {
      await page.keyboard.press('ArrowDown')
      await page.keyboard.press('Enter')
    } else if (!sample && box.kind === 'text') await page.keyboard.type(`sha ${place}`, { delay: 60 })
  }
  return (await boxHere(page))?.value
}
