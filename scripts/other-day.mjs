// Sets the clock of a program of the tests, before which it is loaded: to the tests' own day. `pcAhead` puts the clock wrong, but not for the program's
// servers.
import { AsyncLocalStorage } from 'node:async_hooks'
import { Server, ServerResponse } from 'node:http'
import { setClock } from './clock.mjs'

const day = Number(process.env.CLOCK_AHEAD ?? 0)
const atServer = new AsyncLocalStorage()
globalThis.pcAhead = Number(process.env.PC_AHEAD ?? 0)
setClock(() => day + (atServer.getStore() ? 0 : globalThis.pcAhead))

const { emit } = Server.prototype
Server.prototype.emit = function (name, ...given) {
  const tell = () => emit.call(this, name, ...given)
  return name === 'request' ? atServer.run(true, tell) : tell()
}
const { writeHead } = ServerResponse.prototype
ServerResponse.prototype.writeHead = function (...given) {
  this.setHeader('date', new Date().toUTCString()) // Node's own is the PC's
  return writeHead.apply(this, given)
}
