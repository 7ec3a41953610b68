// Builds a program that measures, the pages that it shows and its cloud, and runs it: `node scripts/run.mjs bench/bench.ts`.
import { basename } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildPages, buildProgram } from './build.mjs'

const entry = process.argv[2]
await buildProgram('bench/cloud.ts', 'build/cloud.mjs')
await buildPages('build/page', ['page', 'test'])
await import(pathToFileURL(await buildProgram(entry, `build/${basename(entry, '.ts')}.mjs`)))
