import { rights } from '../../src/server/rights.ts'

/** What a login gets, beside that which is everybody's; each of these may have its own reason to refuse it. */
export async function answeredTo(ask: (endpoint: string) => Promise<{ status?: number }>) {
  const answered: string[] = []
  for (const [endpoint, right] of Object.entries(rights)) {
    const { status } = right === 'everybody' ? { status: 403 } : await ask(endpoint)
    if (status !== 403 && status !== 404) answered.push(endpoint) // 404: another server answers it
  }
  return answered
}
