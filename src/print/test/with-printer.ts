import { onTestFinished, vi } from 'vitest'
import type { Page as Window } from '../../shell/windows.ts'
import { openScreen } from '../../test/open-screen.ts'

/** Nivra with one printer on the counter; what it prints is seen as it was laid out. `wanted`: see `openScreen`. */
export async function withPrinter(wanted?: Parameters<typeof openScreen>[1]) {
  const nivra = await openScreen('login', wanted)
  nivra.printers.installed.push({ name: 'Counter', isDefault: true, isReady: true })
  const laidOut = vi.spyOn(nivra.hidden, 'pdf')
  onTestFinished(() => laidOut.mockRestore())
  const ask = async <T>(name: string, args: unknown) => {
    const { answer } = JSON.parse(String(await nivra.host.ask(name, args, nivra.windows.main as Window)))
    return answer as T
  }
  return { ...nivra, ask, papers: () => laidOut.mock.calls.map(([html]) => html) }
}
