import { expect, test } from 'vitest'
import { openTill } from './till.ts'

test('what an add-on leaves out of a corrected note stays as it was, and a new note without a text is empty', async () => {
  const { must } = await openTill()
  const notes = async () => (await must('getStickyNotes_desk')).data
  const { sticky_id: id } = await must('addStickyNote_desk', { data: { stick_date: '2026-12-24', notes: 'Call the bank', assign_user_ids: [2] } })
  await must('updateStickyNote_desk', { data: { id, stick_date: '2026-12-25' } })
  expect((await notes())[0]).toMatchObject({ stick_date: '2026-12-25', notes: 'Call the bank', assignees: [{ user_id: 2 }] })
  await must('updateStickyNote_desk', { data: { id, notes: '', assign_user_ids: [] } })
  await must('addStickyNote_desk', { data: {} })
  expect((await notes()).slice(0, 2)).toMatchObject([{ notes: '' }, { stick_date: '2026-12-25', notes: '', assignees: [] }])
})
