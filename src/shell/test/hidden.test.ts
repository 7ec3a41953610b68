import { mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hold } from '../../test/held-files.ts'
import { openScreen } from '../../test/open-screen.ts'
import { openHidden } from '../hidden.ts'

test('a document is laid out with its pictures and fonts, but runs no script and reaches neither host nor network', async () => {
  const { hidden, cloud } = await openScreen('login')
  const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'
  const seen = await hidden.use(
    `<link rel="stylesheet" href="/look.css"><h1 onclick="">Tax invoice ₹ 5</h1><img id="own" src='${picture}'><img id="far" src="${cloud.base}latest.yml">
     <script>document.title = 'ran'</script><img src="data:," onerror="document.title = 'ran'">`,
    page =>
      page.evaluate(async () => ({
        title: document.title,
        own: document.querySelector<HTMLImageElement>('#own')!.naturalWidth,
        far: document.querySelector<HTMLImageElement>('#far')!.naturalWidth,
        font: (await document.fonts.load('16px "Inter Variable"')).length > 0,
        hour: new Date(0).getHours(),
        host: await fetch('/host/getLocalUser', { method: 'POST' }).then(
          () => 'reached',
          () => 'refused',
        ),
      })),
  )
  expect(seen).toEqual({ title: '', own: 30, far: 0, font: true, hour: 5, host: 'refused' })
})

test('a PDF takes the size that its document states, and A4 otherwise', async () => {
  const { hidden } = await openScreen('login')
  const size = (pdf: Uint8Array) => {
    const [, box] = Buffer.from(pdf)
      .toString('latin1')
      .match(/MediaBox \[0 0 ([^\]]+)/)!
    return box!.split(' ').map(side => Math.round((Number(side) / 72) * 25.4))
  }
  const [label, invoice] = await Promise.all([hidden.pdf('<style>@page { size: 50mm 25mm }</style>Soap'), hidden.pdf('<h1>Tax invoice</h1>')])
  expect([size(label), size(invoice)]).toEqual([
    [50, 25],
    [210, 297],
  ])
})

test('files of the browser that Windows still holds are deleted at its next start, and stop nothing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const hidden = openHidden(() => undefined, folder)
  const start = () => hidden.use('', async () => readdirSync(folder))
  const [first] = await start()
  const letGo = hold(folder)
  await hidden.close()
  expect(readdirSync(folder)).toEqual([first])
  letGo()
  await start()
  await expect.poll(() => readdirSync(folder)).not.toContain(first)
  await hidden.close()
  expect(readdirSync(folder)).toEqual([])
})
