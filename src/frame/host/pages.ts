// Serves the files of the pages to the browser.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { extname, join, normalize } from 'node:path'
import type { Served } from '../../shell/browser.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import { pageTemplate } from '../rules/template.ts'

const types: Record<string, string> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.woff2': 'font/woff2',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
}

/** The browser may keep a file for good: files don't change while Nivra runs. */
const once = { 'cache-control': 'max-age=31536000, immutable' }

/** Redirects an address without a page to Home, or to HR's first page. */
const elsewhere = (path: string): Served => ({ body: '', type: 'text/plain', headers: { location: path.startsWith('/hr_') ? '/hr_dashboard' : '/home' } })

/**
 * Returns the function that answers the browser's requests. For a screen's name it returns the page, and for a file's path the file. Undefined when the file
 * doesn't exist. All other addresses are redirected to Home, or to HR's first page. `folder`: the folder with the built pages.
 */
export function pageFiles(folder: string): (path: string) => Served | undefined {
  const kept = new Map<string, Served>()
  const built = new Set(readdirSync(folder).flatMap(file => (file.endsWith('.js') && screenAt(file.slice(0, -3)) ? [file.slice(0, -3)] : [])))
  /** Returns the scripts that these import, and those that the imported ones import. The page names them all, so that the browser fetches them at once. */
  const partsOf = (scripts: string[], parts = new Set<string>()) => {
    for (const script of scripts) {
      for (const [, part] of readFileSync(join(folder, script), 'utf8').matchAll(/(?:import|from)"\.\/(part-\w+\.js)"/g)) {
        if (!parts.has(part!)) partsOf([part!], parts.add(part!))
      }
    }
    return [...parts]
  }
  const load = (path: string): Served | undefined => {
    const name = normalize(path).replaceAll('\\', '/').replace(/^\/+/, '')
    if (name.startsWith('..')) return
    const type = types[extname(name)]
    if (type) return existsSync(join(folder, name)) ? { body: readFileSync(join(folder, name)), type, headers: once } : undefined
    if (!existsSync(join(folder, `${name}.js`))) return
    const sheets = ['look.css', `${name}.css`].filter(sheet => existsSync(join(folder, sheet)))
    return { body: pageTemplate(name, built, partsOf([`${name}.js`]), sheets), type: 'text/html; charset=utf-8' }
  }
  return (path: string) => {
    const found = kept.get(path) ?? load(path)
    if (found) kept.set(path, found)
    return found ?? (extname(path) in types ? undefined : elsewhere(path))
  }
}
