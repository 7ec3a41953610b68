// What screens of every subsystem ask for.
import { local, read } from './rules/operations.ts'

export interface CreatedInfo {
  success: boolean
  /** By the record's id. `at` is universal time, or a day alone; `by` may be empty. */
  rows: Record<string, { at: string; by: string }>
}

/** The server answers no more at a time. */
const MOST_IDS = 20_000

/** Said in place of an answer that the page knows already. */
export const unchanged = 'unchanged'

export const toolkit = {
  // Copies of heavy reads, for each company its own. These are reads: they change nothing that anyone else sees.
  'get-cached-data': local<unknown, string>('read', null),
  'save-cached-data': local<{ success: boolean }, { key: string; data: unknown }>('read', { success: false }),
  /**
   * Asks another operation and keeps its answer as it passes: to send it back for keeping would stop the page for a second. A page that has what
   * was kept (`known`) is told when that still holds, for a large list takes it as long to read.
   */
  readAndKeep: local<unknown, { name: string; args: unknown; key: string; known?: boolean }>('read', null),

  /** When and by whom records of one kind were made. */
  getCreatedInfo: read<CreatedInfo, { module: string; ids: (string | number)[] }>('getCreatedInfo_desk', {
    send: ({ module, ids }) => ({ module, ids: Array.isArray(ids) ? ids.slice(0, MOST_IDS) : [] }),
    answer: ({ data }) => ({ success: true, rows: (data as Partial<CreatedInfo> | undefined)?.rows ?? {} }),
    otherwise: { success: false, rows: {} },
  }),
}
