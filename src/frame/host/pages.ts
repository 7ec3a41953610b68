// The files of the pages, as the browser asks for them.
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
}

/** `folder` holds the built pages. A screen's address is its name; its query stays with the page. */
export function pageFiles(folder: string) {
  const kept = new Map<string, Served | undefined>()
  const built = new Set(readdirSync(folder).flatMap(file => (file.endsWith('.js') && screenAt(file.slice(0, -3)) ? [file.slice(0, -3)] : [])))
  const load = (path: string): Served | undefined => {
    const name = normalize(path).replaceAll('\\', '/').replace(/^\/+/, '')
    if (name.startsWith('..')) return
    const type = types[extname(name)]
    if (type) return existsSync(join(folder, name)) ? { body: readFileSync(join(folder, name)), type } : undefined
    return existsSync(join(folder, `${name}.js`)) ? { body: pageTemplate(name, built), type: 'text/html; charset=utf-8' } : undefined
  }
  return (path: string) => {
    if (!kept.has(path)) kept.set(path, load(path))
    return kept.get(path)
  }
}
