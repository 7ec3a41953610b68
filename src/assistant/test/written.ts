// Finds the texts that a screen can show, as far as its code says: those in its files and in all that they import.
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'

interface File {
  texts: Set<string>
  /** The text before a word that is filled in: "Add" of "Add ${word}". */
  begins: Set<string>
  imports: string[]
}
const files = new Map<string, File>()

/** Returns the text without a number or signs around it. */
const bare = (text: string) => text.replace(/^(\d+\.|[^\p{L}\p{N}]+)\s|[\s.:?]+[^\p{L}\p{N})₹%]*$/gu, '').trim()

function read(path: string): File {
  const code = readFileSync(path, 'utf8')
  return {
    texts: new Set(code.split(/["`<>{}$\n]|(?<!\w)'|'(?!\w)/).map(bare)), // an apostrophe within a word ends no text
    begins: new Set([...code.matchAll(/([^`<>{}'\n]+) \$\{/g)].map(([, text]) => bare(text!))),
    imports: [...code.matchAll(/(?:from|import|import\()\s*'(\.[^']+\.ts)'/g)].map(([, to]) => join(path, '..', to!)),
  }
}
function withImports(paths: string[], found = new Map<string, File>()) {
  for (const path of paths) {
    if (found.has(path)) continue
    const file = files.get(path) ?? read(path)
    files.set(path, file)
    found.set(path, file)
    withImports(file.imports, found)
  }
  return found
}

const all = readdirSync('src', { recursive: true }).map(path => join('src', String(path)))
const filesOf = (screen: string) => all.filter(path => [`${screen}.screen.ts`, `${screen}.addon.ts`].includes(basename(path)))
const frame = ['src/frame/page/every-screen.ts', 'src/frame/rules/template.ts', 'src/core/rules/settings.ts']

/** Returns a test: is a button, key or message on one of these screens? */
export function writtenOn(screens: string[]) {
  const found = [...withImports([...frame, ...['every-screen', 'every-hr-screen', ...screens].flatMap(filesOf)]).values()]
  const has = (text: string) => found.some(({ texts }) => texts.has(text))
  const isFilledIn = (text: string) =>
    [...text.matchAll(/ /g)].some(({ index }) => {
      const rest = text.slice(index + 1)
      return found.some(({ begins }) => begins.has(text.slice(0, index))) && [rest, rest.toLowerCase(), rest[0]!.toUpperCase() + rest.slice(1)].some(has)
    })
  return (name: string) => has(bare(name)) || (/^Alt\+\w$/.test(name) && has(name.slice(4))) || isFilledIn(bare(name))
}
