// The names of a list that users keep, as the server has them: what the user may do with each, and which one is being changed in its row.
import type { NameAnswer, NameRow } from '../rules/name-master.ts'
import { type Fault, tellFault } from './fault.ts'
import type { NameMaster, NameMasterUse } from './name-master.ts'
import { ui } from './ui.ts'

/** A change to a list of names. */
export interface NameChange<Rows> {
  send: () => Promise<NameAnswer<Rows>>
  /** The title of the message when the server refuses. */
  refused: string
  /** The box of the name, or its selector: the cursor goes there after a refusal. */
  at?: Fault['at']
  /** The note after a success. */
  told: string | ((answer: { revived?: boolean }) => string)
  /** The id of the name that is changed or deleted. */
  id?: number
  /** The text on the page until the server answers; without it "Saving…". */
  doing?: string
}

export type SavedNames<Row extends NameRow, Rows> = ReturnType<typeof savedNames<Row, Rows>>

/**
 * Returns functions for the names of a list that users keep. Call `read` first; then `rows` returns the names. `change` sends a change to the server. `show`:
 * draws the names whenever the server has sent them. It gets the id of the name that was just saved or deleted.
 */
export function savedNames<Row extends NameRow, Rows>(
  master: Pick<NameMaster<Row, Rows>, 'rows' | 'name' | 'searches' | 'read' | 'lasts' | 'update'>,
  use: Pick<NameMasterUse<Row>, 'onStats' | 'onChange'>,
  show: (savedId?: number) => void,
) {
  let rows: Row[] = []
  /** The last answer, as a text to compare. */
  let answered = ''
  let rights = { manage: false, delete: false }
  /** The id of the name whose row has boxes. */
  let edited: number | undefined
  let isBusy = false

  const isEdited = (row: Row | undefined) => row !== undefined && row.id === edited

  function take(answer: Rows, savedId?: number) {
    rows = master.rows(answer)
    answered = JSON.stringify(rows)
    if (master.searches) rows = rows.toSorted((one, other) => master.name(one).localeCompare(master.name(other)))
    if (!rows.some(isEdited)) edited = undefined // somebody else has deleted it
    use.onStats?.(rows)
    show(savedId)
  }

  /**
   * Reads the list again after a refusal: another PC may have changed it, or an earlier try whose answer got lost. If nothing has changed, the page stays as
   * it is.
   */
  async function follow() {
    const before = answered
    const { data } = await master.read()
    if (data && answered === before && JSON.stringify(master.rows(data)) !== before) take(data)
  }

  return {
    rows: () => rows,
    mayManage: () => rights.manage,
    mayChange: (row: Row) => rights.manage && !row.system,
    mayDelete: (row: Row) => rights.delete && !row.system,
    isBusy: () => isBusy,

    /** The name that is being changed in its row, if any. */
    edited: () => rows.find(isEdited),
    isEdited,
    /** Marks the row whose name is being changed; without an argument none is. Draw the list afterwards. */
    edit: (row?: Row) => void (edited = row?.id),

    /** Reads and shows the names. Returns the server's reason when that failed, otherwise undefined. */
    async read() {
      const { success, message, data } = await master.read()
      if (!success || !data) return message
      const { can_manage = false, can_delete = can_manage } = data
      rights = { manage: can_manage, delete: can_delete }
      take(data)
    },

    /**
     * Sends a change, one at a time. A refusal leaves everything as it was; after a success the server's list replaces the page's. False when nothing was
     * changed.
     */
    async change({ send, refused, at, told, id, doing = 'Saving…' }: NameChange<Rows>) {
      if (isBusy) return false
      isBusy = true
      const { success, message, data } = await ui.busy(doing, send).finally(() => (isBusy = false))
      if (!success || !data) {
        void follow()
        return tellFault({ title: refused, text: message, icon: master.update ? 'warning' : 'error', at })
      }
      if (id === edited || (master.searches && id === undefined)) edited = undefined // there a new name also ends the change of another
      take(data, data.id || id) // the id is 0 when the server sends none
      ui.toast(typeof told === 'string' ? told : told(data), 'success', '', master.lasts)
      use.onChange?.(rows, data.id)
      return true
    },
  }
}
