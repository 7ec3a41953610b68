// Puts the host together: the session, the cloud's client, and the work of every subsystem behind one dispatcher.
import { openCloud } from './core/host/cloud.ts'
import { dispatcher } from './core/host/dispatcher.ts'
import type { Host } from './core/host/host.ts'
import { openSession } from './core/host/session.ts'
import { coreWork } from './core/host/work.ts'
import { frameWork } from './frame/host/work.ts'
import { mastersWork } from './masters/host/work.ts'
import { operations } from './operations.ts'
import type { Hidden } from './shell/hidden.ts'
import type { Page, Windows } from './shell/windows.ts'
import { toolkitWork } from './toolkit/host/work.ts'
import { installTimes } from './toolkit/rules/times.ts'

export function openHost({ folder, cloudBase, hidden, windows }: { folder: string; cloudBase: string; hidden: Hidden; windows: Windows }) {
  installTimes(Date)
  const session = openSession(folder)
  const cloud = openCloud(cloudBase, session)
  const host: Host = { folder, session, cloud, windows, hidden }
  const { ask, forget } = dispatcher(
    operations,
    { ...toolkitWork(host, (...asked) => ask(...asked)), ...coreWork(host), ...frameWork(host), ...mastersWork(host) },
    cloud,
  )
  session.onChange(forget)
  return { ask: (name: string, args: unknown, from: Page) => ask(name, args, from), session, close: () => session.close() }
}

export type OpenHost = ReturnType<typeof openHost>
