// What the host's own work gets to work with: the disk, the cloud, the windows, the printers.
import type { Apart } from '../../shell/apart.ts'
import type { Desktop } from '../../shell/desktop/desktop.ts'
import type { Printers } from '../../shell/desktop/printers.ts'
import type { Hidden } from '../../shell/hidden.ts'
import type { Windows } from '../../shell/windows.ts'
import type { Notices } from '../../toolkit/rules/notices.ts'
import type { Cloud } from './cloud.ts'
import type { Session } from './session.ts'

export interface Host {
  /** The user-data folder. */
  folder: string
  session: Session
  cloud: Cloud
  windows: Pick<
    Windows,
    'main' | 'show' | 'mayLeave' | 'alone' | 'warn' | 'consult' | 'visit' | 'beside' | 'pageBeside' | 'showPdf' | 'take' | 'dropped' | 'close'
  >
  /** Lays out documents and makes PDFs of them, or dots for printers. */
  hidden: Pick<Hidden, 'use' | 'pdf' | 'dots' | 'warm' | 'script'>
  /** Reads files that others made, in a thread of its own, so that a large one doesn't hold the host up. */
  apart: Apart
  desktop: Desktop
  /** Gives a notice to every page: to the open one, and to those that open later. */
  tell<Name extends keyof Notices>(name: Name, notice: Notices[Name]): void
  printers: Printers
}
