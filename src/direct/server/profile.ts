// Names the three kinds of programs that have kept such databases. `database.json` says whose ways a company continues.
import type { Answer } from '../../server/answers.ts'

/** `companies`: several companies with a database each, chosen by a code. */
export const profiles = ['first', 'second', 'companies'] as const
export type Profile = (typeof profiles)[number]

export interface Own {
  profile: Profile
  /** The address for help in mails. */
  support: string
  /** The name of the company's database among several. */
  name?: string
}
// biome-ignore lint/suspicious/noExplicitAny: it answers requests of any endpoint
export type OwnAnswer = Answer<Own, any>
/** Answers by endpoint. Each function gets the usual answer, and returns the one for companies with a database of their own. */
export type Differently = Record<string, (usual: OwnAnswer) => OwnAnswer>
