import { rights } from '../../src/server/rights.ts'

/** The endpoints that answer this login, without those that answer everybody. Each may still refuse a request for a reason of its own. */
export async function answeredTo(ask: (endpoint: string) => Promise<{ status?: number }>) {
  const answered: string[] = []
  for (const [endpoint, right] of Object.entries(rights)) {
    const { status } = right === 'everybody' ? { status: 403 } : await ask(endpoint)
    if (status !== 403 && status !== 404) answered.push(endpoint) // 404: this server doesn't have the endpoint
  }
  return answered
}
