// Joins the parts into which esbuild cuts what pages share. It cuts once more wherever a script shares something that loads later, though the page has it by
// then. Parts that always come together become one file here, so that what few users need can load later without more files for everybody.
import { writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { rolldown } from 'rolldown'

/** Returns, by the names of the scripts, what each imports at once, and what later. */
const importsOf = outputs =>
  Object.fromEntries(
    Object.entries(outputs).map(([file, { imports }]) => {
      const named = wanted => imports.filter(({ kind }) => kind === wanted).map(({ path }) => basename(path))
      return [basename(file), { atOnce: named('import-statement'), later: named('dynamic-import') }]
    }),
  )

/**
 * Returns a function that tells with which screens a script comes, and with which scripts that load later. Scripts for which it tells the same always come
 * together.
 */
function comesWith(imports, screens) {
  const reasons = {}
  const comes = (script, reason) => (reasons[script] ??= new Set()).add(reason)
  const withAll = (script, next, found = new Set([script])) => {
    for (const other of next(imports[script])) if (!found.has(other)) withAll(other, next, found.add(other))
    return found
  }
  for (const screen of screens) {
    const there = withAll(screen, ({ atOnce }) => atOnce)
    for (const script of there) comes(script, screen)
    const ever = [...withAll(screen, ({ atOnce, later }) => [...atOnce, ...later])]
    for (const first of new Set(ever.flatMap(script => imports[script].later)))
      for (const script of withAll(first, ({ atOnce }) => atOnce)) if (!there.has(script)) comes(script, first)
  }
  return script => [...reasons[script]].sort().join()
}

/** Writes what esbuild has built, and returns the names of the files. */
export async function writeJoined({ metafile: { outputs }, outputFiles }, outdir) {
  const built = new Map(outputFiles.map(file => [basename(file.path), file]))
  const others = [...built.keys()].filter(name => !/\.js(\.map)?$/.test(name))
  for (const name of others) writeFileSync(join(outdir, name), built.get(name).contents)

  const screens = Object.keys(outputs).filter(file => outputs[file].entryPoint?.endsWith('.screen.ts') && file.endsWith('.js'))
  const input = Object.fromEntries(screens.map(file => [basename(file, '.js'), basename(file)]))
  const reasons = comesWith(importsOf(outputs), Object.values(input))
  const fromEsbuild = {
    name: 'from-esbuild',
    resolveId: source => join(resolve(outdir), basename(source)),
    load: id => ({ code: built.get(basename(id)).text, map: built.get(`${basename(id)}.map`).text }),
  }
  const together = { debugName: 'together', name: id => (basename(id, '.js') in input ? null : reasons(basename(id))) }
  const pages = await rolldown({ input, plugins: [fromEsbuild], treeshake: false, preserveEntrySignatures: false })
  const { output } = await pages.write({
    dir: outdir,
    format: 'esm',
    minify: true,
    sourcemap: true,
    entryFileNames: '[name].js',
    chunkFileNames: 'part-[hash].js',
    hashCharacters: 'hex',
    codeSplitting: { includeDependenciesRecursively: false, groups: [together] },
  })
  return [...others, ...output.map(({ fileName }) => fileName)]
}
