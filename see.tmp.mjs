// node see.tmp.mjs out.png a.png b.png: pictures side by side

import { readFileSync } from 'node:fs'
import puppeteer from 'puppeteer-core'

const [out, ...files] = process.argv.slice(2)
const b = await puppeteer.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'], pipe: true, defaultViewport: { width: 1500, height: 800 } })
const p = await b.newPage()
await p.setContent(
  `<body style="margin:0;background:#888;display:inline-flex;gap:8px">` +
    files.map(f => `<img src="data:image/png;base64,${readFileSync(f).toString('base64')}">`).join(''),
)
await (await p.$('body')).screenshot({ path: out })
await b.close()
