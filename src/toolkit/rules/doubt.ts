import { Refusal } from './operations.ts'

/** A question that the host lets the page ask. */
export interface SaveQuestion {
  title: string
  text: string
  /** The answers: their names for the host, each with its text for the user. */
  ways: Record<string, string>
}

/**
 * A question that only the user can answer before a save goes on. The page asks it, the host keeps the answer, and the page sends the same request once
 * more.
 */
export interface Doubt extends SaveQuestion {
  /** The name of the save's record, and of the question within it. */
  save: string
  about: string
}

/** Thrown by the host's work to make the page ask the user. */
export class Doubtful extends Refusal {
  constructor(readonly doubt: Doubt) {
    super(doubt.text)
  }
}
