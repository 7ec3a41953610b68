// Adds two tools to a restaurant's Product Master: one makes products of a printed menu, the other finds photos of dishes.
import type { ProductMaster } from '../../masters/page/product-master.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { addElement } from '../../toolkit/page/dom.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { once } from '../../toolkit/page/once.ts'
import { html } from '../../toolkit/rules/html.ts'
import { photoWatch } from './photo-watch.ts'
import './menu-tools.css'

/** Adds two buttons to the Product Master: one reads a printed menu, the other replaces photos of dishes. */
export async function addMenuTools(master: ProductMaster) {
  const hasPhotos = !lacks('dishPhotos')
  const watch = photoWatch(master.reload)
  const picker = addElement(
    html`<input type="file" id="menuFiles" accept=".pdf,.jpg,.jpeg,.png,.webp" multiple hidden data-no-unsaved aria-label="Menu">`,
  ) as HTMLInputElement
  picker.addEventListener('change', async () => {
    const files = [...picker.files!]
    picker.value = '' // the same file can be chosen again
    if (files.length > 0) await (await import('./scan-menu.ts')).scanMenu(files, master, hasPhotos ? watch : undefined)
  })
  const title = 'Upload a menu (PDF or photos) — products are created from it'
  master.addTool({ key: 'Alt+U', label: 'Upload Menu', title, act: () => picker.click() })
  if (!hasPhotos) return
  const fix = once(async () => (await import('./fix-photos.ts')).fixPhotos(master, watch))
  master.addTool({ key: 'Alt+R', label: 'Fix Photos', title: 'Find photos again for products with no photo or a wrong photo', act: () => void fix() })
  if ((await ask('getMenuImageStatus'))?.running) await watch()
}
