// Writes down what users ask a server for, and what the rows of its tables hold, for the compiler: `npm run endpoints`. With `check` it only says whether
// that still holds.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { buildProgram } from './build.mjs'

const load = async (entry, name) => import(new URL(`../${await buildProgram(entry, `build/${name}.mjs`)}`, import.meta.url))
const [{ operations }, { allTables, subsystems }] = await Promise.all([load('src/operations.ts', 'operations'), load('practice-cloud/server.ts', 'server')])

/** Whether an operation's arguments travel as they are. */
const sendsArguments = ({ send }) => {
  try {
    return [{}, [], ''].every(args => send(args) === args)
  } catch {
    return false
  }
}

/** By endpoint the operations that ask for it. What only the host's own work asks for is known from the answers. */
const askedBy = Object.fromEntries(subsystems.flatMap(({ answers }) => Object.keys(answers)).map(endpoint => [endpoint, []]))
for (const [name, row] of Object.entries(operations)) if (row.at === 'cloud' && row.as === 'user') (askedBy[row.endpoint] ??= []).push([name, row])

const lines = Object.keys(askedBy)
  .sort()
  .map(endpoint => {
    const rows = askedBy[endpoint]
    const isTold = rows.length > 0 && rows.every(([, row]) => sendsArguments(row))
    return `  ${/^\w+$/.test(endpoint) ? endpoint : `'${endpoint}'`}: ${isTold ? rows.map(([name]) => `'${name}'`).join(' | ') : 'unknown'}\n`
  })
const endpoints = `// Written by \`npm run endpoints\`: what logged-in users ask a server for, and the operation whose arguments travel there. Where it is \`unknown\`, the host
// makes something of them, or asks by itself.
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

for (const [file, wanted] of Object.entries({ 'src/server/endpoints.ts': endpoints, 'src/books/rows.ts': tables }))
  if (process.argv[2] !== 'check') writeFileSync(file, wanted)
  else if (!existsSync(file) || readFileSync(file, 'utf8') !== wanted) {
    console.error(`${file} is out of date: run \`npm run endpoints\``)
    process.exitCode = 1
  }
