// The support team, auditors and owners each work from a console, at the page of that name, and open companies there.

export const consoleKinds = ['support', 'auditor', 'owner'] as const
export type ConsoleKind = (typeof consoleKinds)[number]

/** The company that a console has opened on this PC. */
export interface OpenClient {
  secure_code: string
  org_name: string
  /** The console that it was opened from. */
  mode: ConsoleKind
  /** The support team has just created it, and sets it up. */
  isNew?: true
}
