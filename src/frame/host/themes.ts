// Keeps copies of the pictures for the background of Home in the user-data folder, and which of them is shown.
import { join } from 'node:path'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import type { Tones } from '../../toolkit/rules/notices.ts'
import type { HomeThemes, themes } from '../operations.ts'
import { pictureExtensions } from '../rules/theme.ts'

interface Kept {
  /** The id of the shown picture, or "default" for none. */
  selected: string
  themes: { id: string; file: string; tones: Tones | null }[]
  applyAll: boolean
}

const isTone = (tone: unknown) => /^\d{1,3}, \d{1,3}, \d{1,3}$/.test(String(tone))

/** Returns the functions that list, add, select and delete pictures for the background. Also tells pages which background to show. */
export function openThemes({ folder, tell }: Pick<Host, 'folder' | 'tell'>, { shelf }: Pick<Pictures, 'shelf'>) {
  const pictures = shelf('home-themes')
  const file = jsonFile<Partial<Kept>>(join(folder, 'home-themes.json'))

  /** Reads the list of pictures, without entries that lack an id or a file: users and crashes may have damaged it. */
  function read(): Kept {
    const found = file.read() ?? {}
    const themes = (Array.isArray(found.themes) ? found.themes : []).filter(theme => theme?.id && theme.file && pictures.has(String(theme.file)))
    const selected = themes.some(({ id }) => id === found.selected) ? found.selected! : 'default'
    return { selected, themes, applyAll: found.applyAll === true }
  }
  const urlOf = ({ file }: Kept['themes'][number]) => pictures.addressOf(file)
  const chosen = ({ themes, selected }: Kept) => themes.find(({ id }) => id === selected)

  function known(kept = read()): HomeThemes {
    const shown = chosen(kept)
    return {
      selected: kept.selected,
      selectedUrl: shown ? urlOf(shown) : '',
      selectedTone: shown?.tones ?? null,
      applyAll: kept.applyAll,
      themes: kept.themes.map((theme, place) => ({ id: theme.id, name: `Theme ${place + 1}`, url: urlOf(theme) })),
    }
  }
  /** The id of the picture that pages were told to show. */
  let told = ''
  function show(kept = read()) {
    const shown = chosen(kept)
    told = kept.selected
    tell('theme', shown ? { picture: urlOf(shown), tones: shown.tones, everywhere: kept.applyAll } : null)
  }
  /** Returns the pictures. If the shown one was deleted by hand, it also disappears from the screens. */
  function current() {
    const kept = read()
    if (kept.selected !== told) show(kept)
    return known(kept)
  }
  const change = (kept: Kept) => {
    file.write(kept)
    show(kept)
    return { success: true, ...known(kept) }
  }
  show()

  const work: WorkOf<typeof themes> = {
    'home-theme:get': current,
    'home-theme:get-sync': current,
    'home-theme:add'({ picture, extension, tones }) {
      const none = { success: false, added: 0, skipped: [], ...known() }
      if (!picture) return { ...none, canceled: true }
      const [, bytes] = /^data:[^,]*;base64,(.+)$/s.exec(picture) ?? []
      const ending = String(extension).toLowerCase()
      if (!bytes || !pictureExtensions.includes(ending)) return { ...none, error: 'This is no picture' }
      const id = `t${Date.now()}${Math.random().toString(36).slice(2, 7)}`
      const name = `${id}.${ending}`
      const kept = read()
      kept.themes.push({ id, file: name, tones: tones && Object.values(tones).every(isTone) ? tones : null })
      try {
        pictures.add(name, Buffer.from(bytes, 'base64'))
        file.write(kept)
      } catch (error) {
        return { ...none, error: (error as Error).message } // with the pictures that there are
      }
      return { success: true, added: 1, skipped: [], ...known(kept) }
    },
    'home-theme:select'(id) {
      const kept = read()
      return change({ ...kept, selected: kept.themes.some(theme => theme.id === id) ? id : 'default' })
    },
    'home-theme:delete'(id) {
      const kept = read()
      const gone = kept.themes.find(theme => theme.id === id)
      if (gone) {
        try {
          pictures.remove(gone.file)
        } catch (error) {
          console.error(gone.file, error) // the picture isn't listed any more, so its file does no harm
        }
      }
      return change({ ...kept, themes: kept.themes.filter(theme => theme !== gone), selected: kept.selected === id ? 'default' : kept.selected })
    },
    'home-theme:set-apply-all': on => change({ ...read(), applyAll: on === true || on === 1 || on === '1' }),
  }

  return work
}
