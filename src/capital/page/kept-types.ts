// The page where the types of capital and loans, or of deposits, are kept.
import { namesPage } from '../../toolkit/page/name-master.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { isOff, nameHint, usageOf } from '../../toolkit/rules/name-master.ts'
import type { KeptType, KeptTypes } from '../operations.ts'

interface Types {
  title: string
  /** "deposit type" */
  word: string
  /** The id of its boxes. */
  id: string
  /** The text on a fixed type, which can't be changed. */
  fixedText?: string
  /** The hint while nothing is typed. */
  emptyHint: string
  /** The hint for a name that no type has yet. */
  newHint: string
  /** What happens when a type is switched off, for the question before that. */
  offWarning: string
  read: () => Promise<KeptTypes>
  save: (type: { id?: number; name: string }) => Promise<KeptTypes>
  setActive: (type: { id: number; active: boolean }) => Promise<KeptTypes>
  remove: (type: { id: number }) => Promise<KeptTypes>
}

/**
 * Shows the page where the user adds, renames, switches off and deletes types of capital and loans, or of deposits. `read`, `save`, `setActive` and `remove`
 * ask the server. Each returns all types.
 */
export const typesPage = ({ title, word, id, fixedText = 'Fixed', emptyHint, newHint, offWarning, read, save, setActive, remove }: Types) =>
  namesPage<KeptType, { types: KeptType[] }>(title, {
    words: [word, `${word}s`],
    id,
    rows: ({ types }) => types.map(type => ({ ...type, system: type.fixed })),
    name: ({ name }) => name,
    used: (type, isEdited) => usageOf(isEdited ? { ...type, used: 0 } : type),
    system: [fixedText, 'Fixed'],
    hint: ({ name }, types) =>
      nameHint(
        name,
        types.map(type => ({ name: type.name, isOff: isOff(type) })),
        { empty: emptyHint, fresh: newHint },
      ),
    read,
    save: (id, { name }) => save(id ? { id, name } : { name }),
    remove: id => remove({ id }),
    turn: { send: (id, active) => setActive({ id, active }), asks: (_type, on) => (on ? undefined : `${offWarning} Old entries are not changed.`) },
    loses: () => 'This type was never used. It will be removed permanently.',
    keeps: ({ name, used }) => `"${name}" is used in ${counted(used, 'entry', 'entries')}. You can make it Inactive instead.`,
  })
