import { join } from 'node:path'
import type { dispatcher, WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { fileName, jsonFile } from '../../core/host/jsonFile.ts'
import type { toolkit } from '../operations.ts'
import { Refusal } from '../rules/operations.ts'

/** `ask` is the dispatcher's, for operations that carry out another one. */
export const toolkitWork = ({ folder, session }: Host, ask: ReturnType<typeof dispatcher>['ask']): WorkOf<typeof toolkit> => {
  /** Each company has copies of its own. */
  const copy = (key: string) => {
    const company = session.getSecureCode()
    if (!company) throw new Refusal('No company is open')
    return jsonFile<unknown>(join(folder, 'read-cache', fileName(company), `${fileName(key)}.json`))
  }

  return {
    'get-cached-data': key => copy(key).read(),
    'save-cached-data'({ key, data }) {
      copy(key).write(data ?? null)
      return { success: true }
    },
    async readAndKeep({ name, args, key }, from) {
      const kept = copy(key) // of the company that asks, whoever is logged in when the answer comes
      const { answer, failed } = await ask(name, args, from)
      if (failed !== undefined) throw new Refusal(failed)
      setImmediate(() => {
        try {
          kept.write(answer)
        } catch (error) {
          console.error(key, error) // the next opening waits for the server, or shows an older copy
        }
      })
      return answer
    },
  }
}
