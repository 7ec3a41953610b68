// The mark in a list of bills for those whose payment was never finished.
import { html } from '../../toolkit/rules/html.ts'

/** Returns the mark that follows a bill's number, or `false` for a finished bill. */
export const unfinishedMark = ({ is_unpaid }: { is_unpaid?: number }) =>
  is_unpaid === 1 &&
  html` <span class="badge-soft warn" title="Its payment was never finished, so it stands in no ledger and no return: open it and pay it, or cancel it">Unfinished</span>`
