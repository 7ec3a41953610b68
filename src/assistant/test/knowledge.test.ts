import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { sections, settings } from '../../core/rules/settings.ts'
import { menuGroups, type Screen, screens } from '../../toolkit/rules/screens.ts'
import { formatted } from '../rules/chat.ts'
import { sectionsOf, topicList, topicsOf } from '../rules/knowledge.ts'

const file = readFileSync('assets/zevra-knowledge.md', 'utf8')
const help = sectionsOf(file)

/** Asked for, these are answered by the support team. */
const confidential = ['Particulars', 'Unmapped Particulars']

test('the help names only menus, buttons, settings and keys that there are, and each page of the menu', () => {
  const pages = readdirSync('src', { recursive: true })
    .map(String)
    .filter(name => /[\\/]page[\\/].*\.ts$/.test(name))
  const keyTables = pages.map(name => readFileSync(`src/${name}`, 'utf8')).join('\n')
  const inTables = (pattern: RegExp) => [...keyTables.matchAll(pattern)].map(([, name]) => name!)
  const names = new Set<string>([
    ...menuGroups,
    ...Object.values(screens).map(({ title }) => title),
    ...Object.values(sections),
    ...Object.values(settings).flatMap(({ label }) => label ?? []),
    ...inTables(/\b(?:label|says): ['"]([^'"]+)['"]/g),
    ...inTables(/\bkey: '([^']+)'/g).flatMap(key => [key, `Alt+${key}`]),
    ...inTables(/'(Alt\+Shift\+\w)'/g),
    ...['Sticky notes', 'Calculator', "What's New"],
  ])
  const said = [...help.values()].map(({ body }) => body).join('\n')
  expect([...said.matchAll(/"([^"]+)"/g)].map(([, name]) => name!).filter(name => !names.has(name))).toEqual([])

  const menu = Object.values<Screen>(screens).flatMap(({ group, title }) => (group && !confidential.includes(title) ? `${group} → ${title}` : []))
  const led = new Set([...said.matchAll(/"([^"]+)" → "([^"]+)"/g)].map(([, group, title]) => `${group} → ${title}`))
  expect([...led].toSorted()).toEqual(menu.toSorted())
  expect(confidential.filter(title => file.includes(title))).toEqual([])
})

test('a help file is read by its heads', () => {
  const small = sectionsOf('comment\r\n##[A-1]  One \r\n\r\ntext\r\n### [b] no head\r\n## [c] Three\nlater\n## [a-1] Again\nnew\n')
  expect(topicList(small)).toBe('- a-1: Again\n- c: Three')
  expect(topicsOf(small, [' A-1', '', 'c', 'x', 'c'])).toEqual({ help: '## Again\nnew\n\n## Three\nlater' })
  expect(topicsOf(small, 'x')).toEqual({ error: 'No such help topic.', available_topics: ['a-1', 'c'] })
  expect(sectionsOf('nothing').size).toBe(0)
})

test('an answer shows bold words and lists, and no markup of its own', () => {
  expect(formatted('Sold: **₹5** and **₹6**\n3. one\n 4. <b>two</b>\n\n1. three\n- four').text).toBe(
    '<div>Sold: <b>₹5</b> and <b>₹6</b></div><ol><li>one</li><li>&lt;b&gt;two&lt;/b&gt;</li></ol><ol><li>three</li></ol><div>- four</div>',
  )
})
