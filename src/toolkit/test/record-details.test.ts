import { expect, onTestFinished, test, vi } from 'vitest'
import { detailsOf, fieldsOf, readDetails } from '../page/record-details.ts'

test('details that are on their way are not asked for again, and fields that a server names only once stay known', async () => {
  const asked: string[][] = []
  vi.stubGlobal('window', {})
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { ids } = JSON.parse(body) as { ids: string[] }
    const fields = asked.length === 0 ? [{ key: 'note', label: 'Note', type: 'text', multi: false }] : []
    asked.push(ids)
    return new Response(JSON.stringify({ answer: { success: true, fields, rows: Object.fromEntries(ids.map(id => [id, { note: `of ${id}` }])) } }))
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(await Promise.all([readDetails(['sales:1', 'sales:2']), readDetails(['sales:2', 'sales:3'])])).toEqual([true, true])
  expect(asked).toEqual([['1', '2'], ['3']])
  expect(detailsOf('sales:3')).toEqual({ note: 'of 3' })
  expect(fieldsOf('sales').map(({ key }) => key)).toEqual(['note'])
})
