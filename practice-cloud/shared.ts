import type { Database } from '../src/books/database.ts'
import type { Answer, At, Subsystem } from '../src/server/answers.ts'
import type { PublishedGreetings } from './greetings.ts'
import type { KeptLessons } from './lessons.ts'
import type { Shops } from './shop/shops.ts'

/** What the cloud's own answers can use beyond what every server has. */
export interface Shared {
  /** The book with what companies share with each other. */
  exchange: Database
  /** The codes with which the GST portal next says how far a return is. Without any it goes on as usual. */
  portalSays?: string[]
  /** The companies' Shop Servers. */
  shops?: Shops
  greetings?: PublishedGreetings
  lessons?: KeptLessons
  /** Set while the cloud answers like a company's own database: the program whose ways that company keeps. */
  profile?: string
}
export type CloudAt = At & Shared
export type CloudAnswer = Answer<Shared>
export type CloudSubsystem = Subsystem<Shared>
