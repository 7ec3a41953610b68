// Programs of three kinds have kept such databases. `database.json` says whose ways a company goes on with.
import type { Answer } from '../../server/answers.ts'

/** `companies`: a database for each of several companies, which a code chooses. */
export const profiles = ['first', 'second', 'companies'] as const
export type Profile = (typeof profiles)[number]

export interface Own {
  profile: Profile
  /** The address that letters name for help. */
  support: string
  /** How the company's database is called among several. */
  name?: string
}
// biome-ignore lint/suspicious/noExplicitAny: of whichever endpoint it is
export type OwnAnswer = Answer<Own, any>
/** Made of the usual answer. */
export type Differently = Record<string, (usual: OwnAnswer) => OwnAnswer>
