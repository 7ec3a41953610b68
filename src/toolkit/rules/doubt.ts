import { Refusal } from './operations.ts'

export interface Question {
  title: string
  text: string
  /** What each answer means to the host, and how it reads. */
  ways: Record<string, string>
}

/** What nothing but the user can tell. The page asks, the host keeps the answer, and the page sends the same request once more. */
export interface Doubt extends Question {
  /** The save that it is about, and what of it. */
  save: string
  about: string
}

export class Doubtful extends Refusal {
  constructor(readonly doubt: Doubt) {
    super(doubt.text)
  }
}
