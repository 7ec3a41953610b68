// What the board of a day shows: its floors, the rooms that are looked for, and what each tile says.
import type { Board, BoardRoom } from '../operations.ts'
import { INSIDE, RESERVED, type RoomState } from './stay.ts'

export interface Looked {
  typed: string
  state?: RoomState
  /** Nothing: all floors. */
  floor?: string
}

export const floorsOf = ({ rooms }: Pick<Board, 'rooms'>) => {
  const floors = new Map<string, number>()
  for (const { floor_name } of rooms) floors.set(floor_name, (floors.get(floor_name) ?? 0) + 1)
  return [...floors]
}

/** By floor, in the order of the board; a floor without such rooms isn't there. */
export function roomsFor({ rooms }: Pick<Board, 'rooms'>, { typed, state, floor }: Looked) {
  const text = typed.trim().toLowerCase()
  const holds = ({ room_no, room_type, floor_name, booking }: BoardRoom) =>
    [room_no, room_type, floor_name, booking?.cus_name, booking?.cus_phone, booking?.book_no].some(part => part?.toLowerCase().includes(text))
  const found = rooms.filter(room => (!state || room.state === state) && (!floor || room.floor_name === floor) && (!text || holds(room)))
  return [...new Set(found.map(({ floor_name }) => floor_name))].map(name => [name, found.filter(room => room.floor_name === name)] as const)
}

/** What the day asks for; only the most urgent is said. */
export function tagOf({ overdue, booking }: BoardRoom, date: string): [says: string, isUrgent: boolean] | undefined {
  if (overdue) return ['Overdue', true]
  if (booking?.book_stat === INSIDE && booking.check_out === date) return ['Leaves today', true]
  if (booking?.book_stat === RESERVED && booking.check_in === date) return ['Arrives today', false]
}
