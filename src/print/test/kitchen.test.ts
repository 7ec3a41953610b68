/*
 * Opens the kitchen several times over one folder, as a restart would, and follows a failed ticket
 * from the first refusal to the print that settles it. The variable told has the list last passed
 * to tell, and company decides whose tickets are shown.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Host } from '../../core/host/host.ts'
import type { FailedTicket } from '../../toolkit/rules/notices.ts'
import { openKitchen } from '../host/kitchen.ts'

test('a ticket that was not printed is shown with its dishes, also after a new start, and can be sent again as it was', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  let told: FailedTicket[] = []
  let company = 'NIVRA3'
  const printed: unknown[] = []
  const open = (success: boolean) =>
    openKitchen(
      {
        folder,
        session: { getSecureCode: () => company, onChange: () => {} },
        tell: (_name: string, fact: unknown) => (told = fact as FailedTicket[]),
      } as unknown as Host,
      async request => {
        printed.push(request)
        return { answer: success ? { success } : { success, error: 'No paper' } }
      },
    )
  const ticket = { kotNo: 7, customerName: 'T4', items: [{ name: 'Masala Dosa', qty: '2' }] }
  // The result of take is not awaited, so the outcome is polled for.
  open(false).take(ticket)
  await expect.poll(() => told).toEqual([{ id: expect.any(String), kotNo: 7, items: ticket.items, why: 'No paper' }])

  company = 'NIVRA1'
  open(true)
  expect(told).toEqual([]) // of another company
  company = 'NIVRA3'
  const kitchen = open(true)
  expect(told).toMatchObject([{ kotNo: 7 }])
  kitchen.settle({ id: told[0]!.id, again: true })
  await expect.poll(() => told).toEqual([])
  // Opening alone sends nothing: one print comes from take, the other from settle.
  expect(printed).toEqual([ticket, ticket])
  // A further start shows that the folder no longer holds the ticket as failed.
  open(true)
  expect(told).toEqual([])
})
