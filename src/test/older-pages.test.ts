import { expect, test } from 'vitest'
// @ts-expect-error a plain script
import { idsOf, patched, patches } from '../../scripts/older-pages/patches.mjs'

const isWhole = (script: string) => {
  try {
    return Boolean(new Function(script))
  } catch {
    return false
  }
}

const damaged = {
  fix_block: `document.addEventListener('keydown', e => {
    if (e.key === 'Escape') {
      if (mode === 'action' && isActive('list')) { mode = 'row';
        e.preventDefault(); e.stopPropagation(); moveNext(active); return; }
      if (e.key === 'ArrowUp') { movePrevious(active) } } } })`,
  fix_block2: 'let mode = "row";',
  fix_customer: `${'\n'.repeat(2002)}document.addEventListener('keydown', e => {
    if (e.altKey) { switch (e.key) { case 's': save(); break;
      if (mode === 'action') {
        mode = 'row';
        return;
      }
})`,
}

test.each(Object.entries(damaged))('the patch %s repairs a broken script, and leaves a whole one in order', (name, text) => {
  const patch = patches[name]
  const mended = patched(text, patch)
  expect([isWhole(text), isWhole(mended)]).toEqual([name === 'fix_block2', true])
  expect(isWhole(patched(mended, patch) ?? mended)).toBe(true)
  if (name === 'fix_block') expect(patched(mended, patch)).toBe(mended)
})

test('the ids of a page’s boxes are listed in the order of the page', () => {
  expect(idsOf('<input type="text" id="name"><input type="radio"><SELECT class="x" id="state"></SELECT><b id="no"></b>\n<textarea\nid="note">')).toEqual([
    'name',
    'state',
    'note',
  ])
})
