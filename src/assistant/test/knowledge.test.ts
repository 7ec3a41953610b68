import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { menuGroups, type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import { formatted } from '../rules/chat.ts'
import { sectionsOf, topicList, topicsOf } from '../rules/knowledge.ts'
import { writtenOn } from './written.ts'

const file = readFileSync('assets/zevra-knowledge.md', 'utf8')
const help = sectionsOf(file)

/** The support team answers questions about these screens. */
const confidential = ['particular', 'unmapped_particulars']
/** No user of a company opens these screens. */
const ofTheTeam = ['support', 'event_management', 'tutorial_master']
/** Other screens for the same work: their section is that of the screen named here. */
const sameAs: Partial<Record<ScreenName, ScreenName>> = {
  index: 'login',
  dc: 'dc_report',
  'data-import': 'opening_balance',
  advance_old: 'advance',
  balance_sheet: 'combined',
  combined_old: 'combined',
  trading_account: 'combined',
  ratio_old: 'ratio_analysis',
  settings_old: 'settings',
  trail_balance_old: 'trail_balance',
}
const explained = (Object.keys(screens) as ScreenName[]).filter(name => ![...confidential, ...ofTheTeam].includes(name))
const sectionFor = (name: ScreenName) => name.toLowerCase().replaceAll('_', '-')

/** Returns a screen's place in the menu: "Sales → Sales", "HR → Leave". */
function pathOf(name: ScreenName) {
  const { group, title, hr } = screens[name]
  return hr ? `HR → ${hr.label ?? title}` : group && `${group} → ${title}`
}

test('each screen that a user opens has a section, and the menu entries named in them exist', () => {
  expect(explained.filter(name => !help.has(sectionFor(sameAs[name] ?? name)))).toEqual([])
  const said = [...help.values()].map(({ body }) => body).join('\n')
  const paths = explained.flatMap(name => pathOf(name) ?? [])
  const led = new Set([...said.matchAll(/"([^"]+)" → "([^"]+)"/g)].map(([, group, title]) => `${group} → ${title}`))
  expect([...led].toSorted()).toEqual(paths.toSorted())
  expect(confidential.filter(name => file.includes(screens[name as ScreenName].title))).toEqual([])
})

test('each button, setting, key and message that a section names is on its screen, or on one that it leads to', () => {
  const menu = new Set<string | undefined>([...menuGroups, ...explained.flatMap(name => [screens[name].title, screens[name].hr?.label])])
  const anywhere = writtenOn(explained)
  const wrong = [...help.values()].flatMap(({ id, body }) => {
    const names = [...body.matchAll(/"([^"]+)"/g)].map(([, name]) => name!).filter(name => !menu.has(name))
    const own = explained.filter(name => sectionFor(name) === id)
    const led = explained.filter(name => body.includes(`"${screens[name].title}"`))
    const stands = own.length > 0 ? writtenOn([...own, ...led]) : anywhere
    return names.filter(name => !stands(name)).map(name => `${id}: ${name}`)
  })
  expect(wrong).toEqual([])
})

test('a help file is read by its headings', () => {
  const small = sectionsOf('comment\r\n##[A-1]  One \r\n\r\ntext\r\n### [b] no head\r\n## [c] Three\nlater\n## [a-1] Again\nnew\n')
  expect(topicList(small)).toBe('- a-1: Again\n- c: Three')
  expect(topicsOf(small, [' A-1', '', 'c', 'x', 'c'])).toEqual({ help: '## Again\nnew\n\n## Three\nlater' })
  expect(topicsOf(small, 'x')).toEqual({ error: 'No such help topic.', available_topics: ['a-1', 'c'] })
  expect(sectionsOf('nothing').size).toBe(0)
})

test('an answer shows bold words and lists, and no markup of its own', () => {
  expect(formatted('Sold: **₹5** and **₹6**\n3. one\n 4. <b>two</b>\n\n1. three\n- four').text).toBe(
    '<div>Sold: <b>₹5</b> and <b>₹6</b></div><ol><li value="1">one</li><li value="2">&lt;b&gt;two&lt;/b&gt;</li></ol><ol><li value="1">three</li></ol><div>- four</div>',
  )
  const steps = formatted('1. Open\n\n2. Type\n- a remark\n3. Save\n\nElsewhere:\n1. Open').text
  expect([...steps.matchAll(/value="(\d)"/g)].map(([, number]) => number).join()).toBe('1,2,3,1')
})
