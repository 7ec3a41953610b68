import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import type { Operations } from '../../operations.ts'
import { openScreen } from '../../test/open-screen.ts'
import type { AnswerOf, ArgsOf } from '../../toolkit/rules/operations.ts'
import { unpacked } from '../../toolkit/rules/travel.ts'

test('what the team plans and uploads reaches every company; without its login nothing is sent', async () => {
  const { host, cloud, windows, desktop } = await openScreen('login')
  const ask = async <K extends keyof Operations & string>(name: K, args?: ArgsOf<Operations[K]>) =>
    unpacked(String(await host.ask(name, args, windows.main))).answer as AnswerOf<Operations[K]>
  desktop.picks.push(resolve('practice-cloud/media/lamps.webp'), resolve('package.json'), resolve('practice-cloud/media/wide.mp4'))
  const paths = await ask('eventsPickFiles')
  expect(await ask('eventsUpload', { event_id: 1, paths })).toMatchObject({ success: false, message: 'Session expired', status: 401 })
  expect(await ask('eventsUpload', { event_id: 1, paths: ['notes.txt'] })).toMatchObject({ status: 401 })
  expect(cloud.log.some(({ endpoint }) => endpoint === 'event_mediaUpload')).toBe(false)

  const { challenge = '' } = await ask('supportLogin', { email_id: 'support@nivra.test', password: 'nivra123' })
  await ask('supportVerifyLoginOtp', { challenge, otp: '123456' })
  expect(await ask('eventsUpload', { event_id: 1, paths: ['notes.txt'] })).toMatchObject({ success: false, status: 400 })
  const { data: saved } = await ask('eventSave', { event_date: '2027-03-22', title: 'Holi', category: 'festival' })
  const { data: filled } = await ask('eventsUpload', { event_id: saved!.id!, paths })
  expect(filled!.media!.map(({ media_type, orig_name }) => [media_type, orig_name])).toEqual([
    ['image', 'lamps.webp'],
    ['video', 'wide.mp4'],
  ])
  const { data: turned } = await ask('eventMediaCover', filled!.media![1]!.id!)
  expect((await ask('eventList', { from: '2027-03-01', to: '2027-03-31' })).data).toEqual([turned])
  expect((await ask('customerEventsList')).data.find(({ title }) => title === 'Holi')).toEqual(turned)
  expect((await ask('eventOrgPreview', 'NIVRA1')).data!.org_name).toBe('Shree Lakshmi Traders')

  expect(await ask('eventsUpload', { event_id: saved!.id!, paths: ['/nowhere/lamps.png'] })).toMatchObject({
    success: false,
    status: 500,
    message: 'Upload failed — check the file and your connection',
  })
  await ask('eventDelete', saved!.id!)
  expect((await ask('eventList', { from: '2027-03-01', to: '2027-03-31' })).data).toEqual([])
})
