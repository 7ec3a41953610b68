// Writes down what users ask a server for, and what the rows of its tables hold, for the compiler: `npm run endpoints`. With `check` it only says whether the
// files are up to date.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { buildProgram } from './build.mjs'
import { readForms } from './forms.mjs'

const load = async (entry, name) => import(new URL(`../${await buildProgram(entry, `build/${name}.mjs`)}`, import.meta.url))
const [{ operations }, { allTables, subsystems }] = await Promise.all([load('src/operations.ts', 'operations'), load('practice-cloud/server.ts', 'server')])

const name = key => (/^\w+$/.test(key) ? key : `'${key}'`)
/**
 * Returns the type of what an operation sends, made of the type of its arguments: `send` gets arguments that note which of them it takes. Undefined where a
 * value is worked out, or where the arguments decide what is sent.
 */
function sentBy(operation, { send }) {
  const args = `Args<'${operation}'>`
  const [whole, field] = [Symbol('whole'), Symbol('field')]
  const taken = []
  const probe = new Proxy(
    {},
    {
      get(_, key) {
        if (typeof key === 'symbol') return key === whole || undefined
        taken.push(key)
        return { [field]: key }
      },
      ownKeys: () => [whole],
      getOwnPropertyDescriptor: (_, key) => (key === whole ? { configurable: true, enumerable: true, value: true } : undefined),
    },
  )
  const rest = () => (taken.length > 0 ? `Omit<${args}, ${taken.map(key => `'${key}'`).join(' | ')}>` : args)
  const typeOf = value => {
    if (value === probe) return args
    if (Object.hasOwn(Object(value), field)) return `${args}['${value[field]}']`
    if (value === null || Array.isArray(value)) return undefined
    if (typeof value !== 'object') return typeof value
    const types = Object.keys(value).map(key => [key, typeOf(value[key])])
    if (types.some(([, type]) => !type)) return undefined
    const own = types.length > 0 ? [`{ ${types.map(([key, type]) => `${name(key)}: ${type}`).join('; ')} }`] : []
    return [...own, ...(value[whole] ? [rest()] : [])].join(' & ') || 'object'
  }
  try {
    const plain = [[], '', 5].map(args => [args, send(args)])
    if (plain.every(([args, sent]) => sent === args)) return args
    const sent = send(probe)
    const isWhole = Object.keys(sent).find(key => sent[key] === probe)
    if (sent === probe || (isWhole && !plain.every(([args, sent]) => sent[isWhole] === args))) return undefined
    return typeOf(sent)
  } catch {
    return undefined
  }
}

/** By endpoint the operations that ask for it. What only the host's own work asks for is known from the answers. */
const askedBy = Object.fromEntries(subsystems.flatMap(({ answers }) => Object.keys(answers)).map(endpoint => [endpoint, []]))
for (const [name, row] of Object.entries(operations)) if (row.at === 'cloud' && row.as === 'user') (askedBy[row.endpoint] ??= []).push([name, row])

const lines = Object.keys(askedBy)
  .sort()
  .map(endpoint => {
    const sent = askedBy[endpoint].map(([name, row]) => sentBy(name, row))
    return `  ${name(endpoint)}: ${sent.length > 0 && sent.every(Boolean) ? sent.join(' | ') : 'Unknown'}\n`
  })
const endpoints = `// Written by \`npm run endpoints\`: what logged-in users ask a server for, and what operations send there. Where it is \`Unknown\`, the host makes
// something of it, or asks by itself.
import type { Operations } from '../operations.ts'
import type { ArgsOf } from '../toolkit/rules/operations.ts'

type Args<Name extends keyof Operations> = [ArgsOf<Operations[Name]>] extends [void] ? object : ArgsOf<Operations[Name]>
// biome-ignore lint/suspicious/noExplicitAny: each answer reads the fields it knows
export type Unknown = Record<string, any>
export interface Endpoints {
${lines.join('')}}
export type Endpoint = keyof Endpoints
`

const types = { whole: 'number', money: 'number', text: 'string' }
const rows = {}
for (const tables of [...allTables.common, allTables.own])
  for (const [table, { columns }] of Object.entries(tables)) {
    const sign = tables === allTables.own && rows[table] ? '?' : ''
    rows[table] ??= { id: 'id: number' }
    for (const [column, kind] of Object.entries(columns)) rows[table][column] ??= `${column}${sign}: ${types[kind]}`
  }
const tables = `// Written by \`npm run endpoints\`: what the rows of each table hold. Only companies with a database of their own have the columns with a question mark.
export interface Rows {
${Object.keys(rows)
  .sort()
  .map(table => `  ${table}: {\n${[...Object.values(rows[table]), 'del_flag: number'].map(column => `    ${column}\n`).join('')}  }\n`)
  .join('')}}
`

const isChecked = process.argv[2] === 'check'
function write(file, wanted) {
  if (!isChecked) return writeFileSync(file, wanted)
  if (existsSync(file) && readFileSync(file, 'utf8') === wanted) return
  console.error(`${file} is out of date: run \`npm run endpoints\``)
  process.exitCode = 1
}
write('src/server/endpoints.ts', endpoints) // the forms of requests are read from it
write('src/books/rows.ts', tables)

const { replies, calls, requests, records, faults } = readForms(operations)
for (const fault of faults) console.error(fault)
if (faults.length > 0) process.exitCode = 1
const inLines = (all, textOf) =>
  Object.entries(all)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, value]) => `  ${name(key)}: '${textOf(value)}',\n`)
    .join('')
const fieldsIn = fields =>
  Object.entries(fields)
    .map(([field, form]) => `${field} ${form}`)
    .join(', ')
const settled = forms => Object.fromEntries(Object.entries(forms).filter(([, form]) => form !== 'any'))
write(
  'src/core/rules/form-table.ts',
  `// Written by \`npm run endpoints\`: the forms of answers and requests, as the types of the operations say them. \`form.ts\` says how to read them.
/** By endpoint, the fields of what every server answers. */
export const replies: Record<string, string> = {
${inLines(replies, fieldsIn)}}
/** By endpoint, what it is sent. */
export const requests: Record<string, string> = {
${inLines(settled(requests), form => form)}}
/** By operation, its argument. */
export const calls: Record<string, string> = {
${inLines(settled(calls), form => form)}}
/** The fields of each record that is named here. What may be left out has a question mark behind its name. */
export const records: Record<string, string> = {
${inLines(records, fieldsIn)}}
`,
)
