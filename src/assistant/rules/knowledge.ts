// Reads the help file: each topic has a section, `## [id] Title`, with its text below.
export interface Section {
  id: string
  title: string
  body: string
}

/** Returns the sections of the help file by their ids. `text`: the file's content. A section begins with `## [id] Title`. */
export function sectionsOf(text: string) {
  const sections = new Map<string, Section>()
  let lines: string[] = []
  let open: Section | undefined
  const close = () => open && Object.assign(open, { body: lines.join('\n').trim() })
  for (const line of text.split(/\r?\n/)) {
    const [, id, title] = /^##\s*\[([a-z\d-]+)\]\s*(\S.*)$/i.exec(line) ?? []
    if (!id) {
      lines.push(line)
      continue
    }
    close()
    lines = []
    open = { id: id.toLowerCase(), title: title!.trim(), body: '' }
    sections.set(open.id, open)
  }
  close()
  return sections
}

/** Returns a text with a line for each help topic: its id and title. */
export const topicList = (help: Map<string, Section>) => [...help.values()].map(({ id, title }) => `- ${id}: ${title}`).join('\n')

/** Returns up to three help topics as one text in `help`. If none is found, returns an `error` and the ids of all topics. `wanted`: one id or several. */
export function topicsOf(help: Map<string, Section>, wanted: unknown) {
  const ids = [wanted].flat().map(id =>
    String(id ?? '')
      .toLowerCase()
      .trim(),
  )
  const found = ids
    .filter(Boolean)
    .slice(0, 3)
    .flatMap(id => help.get(id) ?? [])
  if (found.length === 0) return { error: 'No such help topic.', available_topics: [...help.keys()] }
  return { help: found.map(({ title, body }) => `## ${title}\n${body}`).join('\n\n') }
}
