// Serves several companies, each with a database of its own, chosen by the code in the request. A database is opened at its first request.
import type { Road } from '../../core/host/cloud.ts'
import { done, refuse } from '../../server/answers.ts'
import { type Opened, type Outside, ownServer } from './own-server.ts'

interface Companies {
  knows(code: string): boolean
  open(code: string): Promise<Opened>
}

const codeIn = (body: unknown) => String((body instanceof FormData ? body.get('secure_code') : JSON.parse(String(body ?? '{}')).secure_code) ?? '')

/**
 * Returns one server for several companies. `carry` answers a request from the database of the company that the request names. `knows`: returns true for the
 * code of a company. `open`: opens the company's database. `outside`: how mails and one-time passwords are sent.
 */
export function companiesServer({ knows, open }: Companies, outside?: Outside) {
  const servers = new Map<string, ReturnType<typeof ownServer>>()
  /** The server of the company that the last request was for. */
  let now: ReturnType<typeof ownServer> | undefined
  /** Returns the server with the database of the company that has this code; undefined when no company has it. */
  function getDbBySecureCode(code: string) {
    now = knows(code) ? (servers.get(code) ?? ownServer(() => open(code), outside)) : undefined
    if (now) servers.set(code, now)
    return now
  }
  return {
    async carry(endpoint, request) {
      const server = getDbBySecureCode(codeIn(request.body))
      if (!server) return JSON.stringify(refuse('Invalid Secure Code', 404))
      if (endpoint !== 'validateSecureCode') return server.carry(endpoint, request)
      const fault = await server.reach()
      return JSON.stringify(fault ? refuse(fault, 503) : done())
    },
    lettersIn: outside?.lettersIn,
    isThere: async () => now?.isThere() ?? true,
    close: async () => void (await Promise.all([...servers.values()].map(server => server.close()))),
  } satisfies Road & Record<string, unknown>
}
