// Decides how an update goes on: a state and an event give the next state, and what the host has to do.

export interface Offer {
  version: string
  /** The user can't go on without this version. */
  mandatory: boolean
  notes: string
}

export interface UpdateState extends Offer {
  /** In this order: waiting for the user's answer, being fetched, waiting for "Update Now", being installed. `idle` is none of these. */
  phase: 'idle' | 'available' | 'downloading' | 'ready' | 'installing'
  percent: number
  /** An optional version that the user skipped. The title bar still offers it. */
  pending: Pick<Offer, 'version' | 'notes'> | null
  /** The user opened the offer by the icon on the title bar. */
  fromIcon: boolean
  /** Fetching a mandatory version has failed. The next tries are silent, so that they don't stop the counter each time. */
  unseen: boolean
}

export type UpdateEvent =
  /** The feed has a newer version; `skipped` is the one that the user declined. */
  | { type: 'offer'; offer: Offer; skipped: string | undefined }
  | { type: 'none' | 'fetched' | 'failed' | 'now' | 'later' | 'open' | 'stayed' }
  | { type: 'progress'; percent: number }

export type Todo = 'fetch' | 'install' | 'skip'

export const idle: UpdateState = { phase: 'idle', version: '', mandatory: false, notes: '', percent: 0, pending: null, fromIcon: false, unseen: false }

type Next = [state: UpdateState, todo?: Todo]
const fetching = (state: UpdateState): Next => [{ ...state, phase: 'downloading', percent: 0 }, 'fetch']

/** Returns the state of an update after an event, and what the host must do next, such as "fetch". An event that doesn't fit the phase changes nothing. */
export function afterEvent(state: UpdateState, event: UpdateEvent): Next {
  const { phase, mandatory, pending } = state
  if (event.type === 'none') return [pending ? { ...state, pending: null } : state]
  switch (phase) {
    case 'idle': {
      if (event.type === 'open' && pending) return [{ ...state, ...pending, mandatory: false, phase: 'available', fromIcon: true }]
      if (event.type !== 'offer') break
      const { version, mandatory, notes } = event.offer
      if (!mandatory && version === event.skipped) return [{ ...state, pending: { version, notes } }]
      const offered = { ...state, ...event.offer, pending: null, fromIcon: false, unseen: mandatory && state.unseen }
      return mandatory ? fetching(offered) : [{ ...offered, phase: 'available' }]
    }
    case 'available':
      if (event.type === 'now') return fetching(state)
      if (event.type === 'later') return [{ ...state, phase: 'idle', fromIcon: false, pending: { version: state.version, notes: state.notes } }, 'skip']
      break
    case 'downloading':
      if (event.type === 'progress') return [{ ...state, percent: Math.min(Math.max(Math.floor(event.percent), 0), 100) }]
      if (event.type === 'failed') return [{ ...state, phase: 'idle', unseen: mandatory }]
      if (event.type !== 'fetched') break
      return mandatory ? [{ ...state, phase: 'ready', percent: 100, unseen: false }] : [{ ...state, phase: 'installing', percent: 100 }, 'install']
    case 'ready':
      if (event.type === 'now') return [{ ...state, phase: 'installing' }, 'install']
      break
    case 'installing':
      if (event.type === 'stayed') return [{ ...state, phase: mandatory ? 'ready' : 'idle' }]
  }
  return [state]
}

/** Returns whether `version` is newer than `than`: "1.10.0" is newer than "1.9.3". Always false for a trial version such as "2.0.0-beta". */
export function isNewer(version: string, than: string) {
  if (!/^\d+(\.\d+)*$/.test(version)) return false
  const [release = '', trial] = than.split('-')
  const [one, other] = [version, release].map(text => text.split('.').map(Number)) as [number[], number[]]
  for (let place = 0; place < Math.max(one.length, other.length); place++) {
    const more = (one[place] ?? 0) - (other[place] || 0)
    if (more !== 0) return more > 0
  }
  return trial !== undefined // a trial version comes before its release
}

const MOST_NOTES = 600
const marks: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }
/** Returns the character that markup writes as `&NAME;`, such as "amp", "#39" or "#x27". */
function character(written: string, name: string) {
  const code = Number(name.replace('#', '').replace(/^x/i, '0x'))
  return marks[name.toLowerCase()] ?? (code <= 0x10ffff ? String.fromCodePoint(code) : written)
}
const withoutMarkup = (text: string) =>
  text
    .replace(/<\/(p|li|div|h\d)>\s*|<br[^>]*>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(amp|lt|gt|quot|apos|nbsp|#\d+|#x[\da-f]+);/gi, character)

/** Returns the maker's notes without their markup, cut to 600 characters. `notes`: a text, or a list of notes. */
export const plainNotes = (notes: unknown): string =>
  (Array.isArray(notes) ? notes.map(each => plainNotes(typeof each === 'object' ? each?.note : each)).join('\n') : withoutMarkup(String(notes ?? '')))
    .trim()
    .slice(0, MOST_NOTES)
