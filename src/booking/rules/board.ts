// What the board shows: the floors, the rooms that fit the search, and the mark on each tile.
import type { Board, BoardRoom } from '../operations.ts'
import { INSIDE, RESERVED, type RoomState } from './stay.ts'

export interface Looked {
  typed: string
  state?: RoomState
  /** Undefined: all floors. */
  floor?: string
}

/** Returns for each floor a pair of its name and its number of rooms. */
export const floorsOf = ({ rooms }: Pick<Board, 'rooms'>) => {
  const floors = new Map<string, number>()
  for (const { floor_name } of rooms) floors.set(floor_name, (floors.get(floor_name) ?? 0) + 1)
  return [...floors]
}

/** Returns the rooms that fit the search, by floors: for each floor a pair of its name and its rooms. Floors without such rooms are left out. */
export function roomsFor({ rooms }: Pick<Board, 'rooms'>, { typed, state, floor }: Looked) {
  const text = typed.trim().toLowerCase()
  const holds = ({ room_no, room_type, floor_name, booking }: BoardRoom) =>
    [room_no, room_type, floor_name, booking?.cus_name, booking?.cus_phone, booking?.book_no].some(part => part?.toLowerCase().includes(text))
  const found = rooms.filter(room => (!state || room.state === state) && (!floor || room.floor_name === floor) && (!text || holds(room)))
  return floorsOf({ rooms })
    .map(([name]) => [name, found.filter(({ floor_name }) => floor_name === name)] as const)
    .filter(([, there]) => there.length > 0)
}

/**
 * Returns the mark on a room's tile, and whether it is urgent: "Overdue", "Leaves today" or "Arrives today". Undefined when there is none. `date`: the day of
 * the board.
 */
export function tagOf({ overdue, booking }: BoardRoom, date: string): [says: string, isUrgent: boolean] | undefined {
  if (overdue) return ['Overdue', true]
  if (booking?.book_stat === INSIDE && booking.check_out === date) return ['Leaves today', true]
  if (booking?.book_stat === RESERVED && booking.check_in === date) return ['Arrives today', false]
}
