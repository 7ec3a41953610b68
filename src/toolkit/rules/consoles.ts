// The consoles: pages from which the support team, auditors and owners open the books of companies. Each is at the address of its kind.

export const consoleKinds = ['support', 'auditor', 'owner'] as const
export type ConsoleKind = (typeof consoleKinds)[number]

/** The company that a console has opened on this PC. */
export interface OpenClient {
  secure_code: string
  org_name: string
  /** The console that has opened the company. */
  mode: ConsoleKind
  /** The support team has just created the company, and is setting it up. */
  isNew?: true
}
