// Copies employees and attendance from the staff app to the cloud. The app keeps both in a database of its own.
import type { UserCloud } from '../../core/host/cloud.ts'
import { safeAddress } from '../../shell/safe-address.ts'
import { type ApiReply, writeTo } from '../../toolkit/rules/operations.ts'
import type { Imported } from '../operations.ts'

const PATIENCE_MS = 30_000

/**
 * Reads one part of the app's database. Its address is in NIVRA_STAFF_APP, a setting of the installation, and must be https: names, phones and salaries are
 * read.
 */
async function read(node: string): Promise<unknown> {
  const address = process.env.NIVRA_STAFF_APP?.trim()
  if (!address) throw new Error('The address of the staff app is not set up')
  if (!safeAddress(address)) throw new Error('The address of the staff app must begin with https://')
  let response: Response
  try {
    response = await fetch(`${address.replace(/\/+$/, '')}/${node}.json`, { signal: AbortSignal.timeout(PATIENCE_MS) })
  } catch {
    throw new Error('The staff app does not answer')
  }
  const found = await response.json().catch(() => undefined)
  if (!response.ok || found === undefined) throw new Error((found as { error?: string } | undefined)?.error || 'The staff app gave no usable answer')
  return found
}

/**
 * Copies all employees or all attendance from the staff app to the cloud, in one request to `endpoint`. Never throws: after a failure `success` is false, and
 * `message` says why. `always`: the message after each failure; `reason` then says why.
 */
export async function copyFromStaffApp(cloud: UserCloud, what: 'employees' | 'attendance', endpoint: string, always?: string): Promise<Imported> {
  const failed = (why: string) => {
    console.error(what === 'employees' ? 'Error importing employees:' : 'Import Error:', why)
    return { success: false as const, ...(always ? { message: always, reason: why } : { message: why }) }
  }
  try {
    const found = await read(what)
    if (found === null) return { success: false, message: `No ${what === 'employees' ? 'employee' : what} data found in Firebase` }
    const { status, message }: ApiReply = await cloud.send(writeTo(endpoint), { [what]: found })
    return status === 200 ? { success: true, message: message ?? '' } : failed(message || 'Import failed')
  } catch (error) {
    return failed((error as Error).message)
  }
}
