// Loaded before Nivra under Wine. It makes up for what Wine 8 and our stand-ins do otherwise than Windows.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import net from 'node:net'
import puppeteer from 'puppeteer-core'

// Wine can't set `keepAlive`, and then refuses to connect.
net.Socket.prototype.setKeepAlive = function () {
  return this
}

// The stand-in for SQLite closes its files late, so they can't always be deleted.
const { rmSync } = fs
fs.rmSync = (place, how) => {
  try {
    rmSync(place, how)
  } catch (error) {
    if (error.code !== 'EBUSY' || !/\.db(-wal|-shm)?'?$/.test(error.message)) throw error
  }
}
syncBuiltinESMExports()

// The browser is started outside Wine, by browsers.mjs.
puppeteer.launch = async ({ headless, args, ignoreDefaultArgs }) => {
  const reply = await fetch(`http://127.0.0.1:${process.env.NIVRA_BROWSERS}`, { method: 'POST', body: JSON.stringify({ headless, args, ignoreDefaultArgs }) })
  const said = await reply.text()
  if (!reply.ok) throw new Error(said)
  return puppeteer.connect({ browserWSEndpoint: said, defaultViewport: null })
}
