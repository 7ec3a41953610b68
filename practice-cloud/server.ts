// All that the practice cloud answers: a company's books, as every server does, and beside them what companies share and what the portals say.
import { differently } from '../src/direct/server/differences.ts'
import { login } from '../src/direct/server/login.ts'
import { openServer, unfilledTables } from '../src/server/server.ts'
import { subsystems as commonOnes } from '../src/server/subsystems.ts'
import { community, exchangeTables } from './community.ts'
import { filing } from './filing.ts'
import { greetings } from './greetings.ts'
import { gstr1Filing } from './gstr1-filing.ts'
import { gstr2b } from './gstr2b.ts'
import { gstr3bFiling } from './gstr3b-filing.ts'
import { guests, saysWhere } from './guest-page.ts'
import { lessons } from './lessons.ts'
import { menuPhotos, withPhotos } from './menu-photos.ts'
import { doneOtherwise, speaksOtherwise } from './other-voice.ts'
import { portals } from './portals.ts'
import { releaseNotes } from './release-notes.ts'
import type { CloudSubsystem, Shared } from './shared.ts'
import { shopServers } from './shop/answers.ts'
import { register } from './taxpayers.ts'

/** With `OWN_DATABASE=first`, or another profile, the cloud answers like a company's own database, so that every scenario tries these books. */
const own = (process.env.OWN_DATABASE ? [[login], differently] : [[], {}]) as unknown as Parameters<typeof openServer<Shared>>

export const subsystems: CloudSubsystem[] = [
  ...commonOnes,
  releaseNotes,
  greetings,
  lessons,
  filing,
  gstr2b,
  gstr1Filing,
  gstr3bFiling,
  portals,
  register,
  guests,
  community,
  shopServers,
  menuPhotos,
  ...own[0],
]
/** The tables of all companies (`common`), and those that only companies with their own database have (`own`). */
export const allTables = { common: [...subsystems.map(({ tables }) => tables), exchangeTables, unfilledTables], own: login.tables }
/** The endpoints that any server answers. */
export const common = new Set(commonOnes.flatMap(({ open = {}, answers }) => [open, answers].flatMap(Object.keys)))
export const { answer, endpoints, furnish } = openServer<Shared>(subsystems, {
  ...own[1],
  ...saysWhere,
  ...(speaksOtherwise && doneOtherwise),
  bulkCreateMenuProducts_desk: withPhotos,
})

/** The version of the books. Raise it when older books can't go on. */
export const version = 13
