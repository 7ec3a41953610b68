// Runs code in the Nivra that `npm run try` has opened, and prints what it returns: `node scripts/try.mjs "text('h1')"`. Longer code comes by standard input.
import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { place } from './try-place.mjs'

const asked = request({ socketPath: place, method: 'POST' }, reply => reply.pipe(process.stdout))
asked.on('error', () => console.error('No Nivra is open here. Open one with "npm run try".'))
asked.end(process.argv[2] ?? (await text(process.stdin)))
