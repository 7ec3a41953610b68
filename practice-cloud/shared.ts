import type { Database } from '../src/books/database.ts'
import type { Answer, At, Subsystem } from '../src/server/answers.ts'
import type { PublishedGreetings } from './greetings.ts'
import type { KeptLessons } from './lessons.ts'
import type { Shops } from './shop/shops.ts'

/** What this cloud's own answers reach beyond what any server has. */
export interface Shared {
  /** The book of what companies share with each other. */
  exchange: Database
  /** What the GST portal says next of how far it is with a return, before it goes on as it does. */
  portalSays?: string[]
  /** How its companies stand to their Shop Servers. */
  shops?: Shops
  greetings?: PublishedGreetings
  lessons?: KeptLessons
  /** Where it answers as companies with a database of their own are answered: whose ways they go on with. */
  profile?: string
}
export type CloudAt = At & Shared
export type CloudAnswer = Answer<Shared>
export type CloudSubsystem = Subsystem<Shared>
