// Programs of two kinds have kept such databases. `database.json` says whose ways a company goes on with.
import type { Answer } from '../../server/answers.ts'

export const profiles = ['first', 'second'] as const
export type Profile = (typeof profiles)[number]

export interface Own {
  profile: Profile
}
export type OwnAnswer = Answer<Own>
/** Made of the usual answer. */
export type Differently = Record<string, (usual: OwnAnswer) => OwnAnswer>
