import { expect, test } from 'vitest'
import { direct } from '../../src/direct/operations.ts'
import { endpoints as ownEndpoints } from '../../src/direct/server/own-server.ts'
import { operations } from '../../src/operations.ts'
import { cloudOnly } from '../../src/toolkit/rules/cloud-only.ts'
import { openConsoles } from '../consoles.ts'
import { registration } from '../registration.ts'
import { endpoints } from '../server.ts'
import { openShops } from '../shop/shops.ts'

const asked = Object.entries(operations).flatMap(([name, operation]) => (name in direct ? [] : operation.at === 'cloud' ? operation.endpoint : []))

test('the practice cloud answers every endpoint that screens ask for', () => {
  const shops = openShops({ books: new Map(), send() {}, allowed: [], answer: async () => ({ success: false }) })
  const consoles = openConsoles({ companies: () => [], desk: { waiting: new Map(), send() {}, found: async () => '' }, base: () => '', shops })
  const answered = [...endpoints, ...Object.keys(registration), ...consoles.endpoints]
  expect(asked.filter(endpoint => !answered.includes(endpoint))).toEqual([])
})

test('what a company’s own database doesn’t answer is what only a cloud can do', () => {
  const wanted = [...new Set([...asked, ...endpoints])]
  const isListed = (endpoint: string) => Object.values(cloudOnly).some(({ asks }) => asks?.test(endpoint))
  expect(wanted.filter(isListed)).toEqual(wanted.filter(endpoint => !ownEndpoints.includes(endpoint)))
})
