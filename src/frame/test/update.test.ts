/*
 * Drives the update rules with plain events, without a host. `road` starts from `idle`, feeds each
 * event to `afterEvent` and hands the returned state to the next call; the table compares the
 * words that come out. The other tests cover the limits of the progress, the comparison of
 * versions and the plain text of release notes.
 */
import { expect, test } from 'vitest'
import { afterEvent, idle, isNewer, plainNotes, type UpdateEvent } from '../rules/update.ts'

const offer = (version: string, mandatory = false, skipped?: string): UpdateEvent => ({ type: 'offer', offer: { version, mandatory, notes: '' }, skipped })
/** Returns the phases after each event, with what the host has to do in between. */
function road(...events: (UpdateEvent | Exclude<UpdateEvent['type'], 'offer' | 'progress'>)[]) {
  let state = idle
  return events.flatMap(event => {
    const [now, todo] = afterEvent(state, typeof event === 'string' ? ({ type: event } as UpdateEvent) : event)
    state = now
    // What is to be done comes before the phase, so an event gives one or two entries: in the
    // first row the offer gives 'available' alone, and 'now' gives 'fetch' and 'downloading'.
    return [...(todo ? [todo] : []), now.phase + (now.pending ? ' icon' : '') + (now.unseen ? ' unseen' : '')]
  })
}

test.each([
  [
    'an optional version is fetched and installed once the user agrees',
    [offer('2.0'), 'now', 'fetched'],
    ['available', 'fetch', 'downloading', 'install', 'installing'],
  ],
  [
    'a skipped one stays in the title bar until the feed has none',
    [offer('2.0'), 'later', offer('2.0', false, '2.0'), 'open', 'later', 'none'],
    ['available', 'skip', 'idle icon', 'idle icon', 'available icon', 'skip', 'idle icon', 'idle'],
  ],
  ['a newer one is offered again', [offer('2.1', false, '2.0')], ['available']],
  [
    'a mandatory one comes though it was skipped, and waits for the user',
    [offer('2.0', true, '2.0'), 'later', 'fetched', 'later', 'now'],
    ['fetch', 'downloading', 'downloading', 'ready', 'ready', 'install', 'installing'],
  ],
  [
    'one that fails is tried again unseen, and shows when it is there',
    [offer('2.0', true), 'failed', offer('2.0', true), 'fetched'],
    ['fetch', 'downloading', 'idle unseen', 'fetch', 'downloading unseen', 'ready'],
  ],
  [
    'an offer meanwhile changes nothing; when Nivra stays open the user is asked again',
    [offer('2.0', true), offer('3.0'), 'fetched', 'now', 'stayed'],
    ['fetch', 'downloading', 'downloading', 'ready', 'install', 'installing', 'ready'],
  ],
] as [string, Parameters<typeof road>, string[]][])('%s', (_, events, phases) => expect(road(...events)).toEqual(phases))

test('the progress is a whole number from 0 to 100', () => {
  const [fetching] = afterEvent(idle, offer('2.0', true))
  // Each percentage is applied to the same state, so they don't build on one another. 24.9 is cut
  // to 24, and 130 and -1 stop at the ends of the range.
  expect([24.9, 130, -1].map(percent => afterEvent(fetching, { type: 'progress', percent })[0].percent)).toEqual([24, 100, 0])
})

test('only a release above the running version is new', () => {
  // Parts count as numbers, so 1.10.0 is above 1.9.3. A version with a suffix isn't offered even
  // when its number is higher, and neither is a word.
  const cases: [string, string, boolean][] = [
    ['1.10.0', '1.9.3', true],
    ['1.9.3', '1.10.0', false],
    ['1.0.0', '1.0', false],
    ['2', '1.9', true],
    ['2.0.0-beta', '1.0.0', false],
    ['2.0.0', '2.0.0-beta', true],
    ['2.0.0', '2.0.1-beta', false],
    ['new', '1.0.0', false],
  ]
  // The version stands on both sides so that a failure names its case.
  for (const [version, than, newer] of cases) expect([version, isNewer(version, than)]).toEqual([version, newer])
})

test('the notes of a release lose their markup', () => {
  expect(plainNotes('<p>Bills &amp; more</p><ul><li>A &lt; B</li></ul>')).toBe('Bills & more\nA < B')
  // A list gives a line for each note, and the null one leaves no empty line behind.
  expect(plainNotes([{ version: '2', note: 'It&#39;s &lt; 5 &#x2014; or &gt; 9' }, 'One', { version: '1', note: null }])).toBe("It's < 5 — or > 9\nOne")
  expect(plainNotes('x'.repeat(700))).toHaveLength(600)
})
