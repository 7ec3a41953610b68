import { expect } from 'vitest'
import type { openScreen } from './open-screen.ts'

/** Holds back the next answer of an operation until `arrive` is called. `asked` waits until the page has asked for it. */
export function holdBack({ host }: Pick<Awaited<ReturnType<typeof openScreen>>, 'host'>, operation: string) {
  const { ask } = host
  let arrive = () => {}
  let isAsked = false
  const late = new Promise<void>(done => void (arrive = done))
  host.ask = async (name, ...given) => {
    if (name !== operation || isAsked) return ask(name, ...given)
    isAsked = true
    await late
    return ask(name, ...given)
  }
  return { asked: () => expect.poll(() => isAsked).toBe(true), arrive }
}
