// Hands a partner's bill from one page to the page that enters it. It is kept until that page removes it, or the window closes.
import type { Direction, SharedBillPayload } from '../rules/shared-bill.ts'

export interface HandOff {
  txn_id: number
  direction: Direction
  /** The sender; an update has none. */
  from_code?: string
  payload: SharedBillPayload | null
  /** When it was left, in milliseconds. */
  ts: number
  grand_total?: number
  /** Which version of the bill it is, when it isn't the first. */
  update_at?: string | null
  /** The names on the version that the own entry was made of. */
  booked?: string[]
}

const keys = {
  bill: 'nivra_community_prefill',
  accept: 'nivra_community_autoaccept',
  edit: 'nivra_community_silentfill',
  /** The own entry that an update is for. */
  entry: 'nivra_community_update_edit_id',
}

/** `accept`: entered and saved without a question, when nothing is left to decide. `edit`: entered at once. `ask`: the user is asked first. */
export type How = 'accept' | 'edit' | 'ask'

function read(direction: Direction): HandOff | undefined {
  try {
    const bill = JSON.parse(sessionStorage.getItem(keys.bill) ?? 'null') as HandOff | null
    return bill?.direction === direction ? bill : undefined
  } catch {
    return undefined
  }
}

export const handOff = {
  leave(bill: HandOff, how: How | { entry: number }) {
    try {
      handOff.remove()
      sessionStorage.setItem(keys.bill, JSON.stringify(bill))
      if (typeof how === 'object') sessionStorage.setItem(keys.entry, String(how.entry))
      else if (how !== 'ask') sessionStorage.setItem(keys[how], '1')
    } catch (error) {
      console.error(error) // the page opens all the same
    }
  },
  /** The bill that waits for a new entry. One that is meant for an entry of the books is left alone. */
  forNew: (direction: Direction) => (sessionStorage.getItem(keys.entry) === null ? read(direction) : undefined),
  /** The later version of a bill that waits for the entry with this id. */
  forEntry: (direction: Direction, entry: string | null) => {
    const bill = entry !== null && sessionStorage.getItem(keys.entry) === entry ? read(direction) : undefined
    return bill?.payload ? bill : undefined
  },
  how: (): How => (['accept', 'edit'] as const).find(how => sessionStorage.getItem(keys[how]) === '1') ?? 'ask',
  remove() {
    for (const key of Object.values(keys)) sessionStorage.removeItem(key)
  },
}
