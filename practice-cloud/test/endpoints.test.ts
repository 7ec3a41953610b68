import { expect, test } from 'vitest'
import { direct } from '../../src/direct/operations.ts'
import { operations } from '../../src/operations.ts'
import { openConsoles } from '../consoles.ts'
import { registration } from '../registration.ts'
import { endpoints } from '../server.ts'
import { openShops } from '../shop/shops.ts'

test('the practice cloud answers every endpoint that screens ask for', () => {
  const shops = openShops({ books: new Map(), send() {}, allowed: [], answer: async () => ({ success: false }) })
  const consoles = openConsoles({ companies: () => [], desk: { waiting: new Map(), send() {}, found: async () => '' }, base: () => '', shops })
  const answered = [...endpoints, ...Object.keys(registration), ...consoles.endpoints]
  const asked = Object.entries(operations).flatMap(([name, operation]) => (name in direct ? [] : operation.at === 'cloud' ? operation.endpoint : []))
  expect(asked.filter(endpoint => !answered.includes(endpoint))).toEqual([])
})
