// Searches photos of dishes by their common English names. Without one the name on the menu has to do.
import { askAi, asRecord, hasAi, modelFor, modelParams } from '../../core/host/ai.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Forwarded } from '../../toolkit/rules/operations.ts'
import { listIn } from '../../toolkit/rules/operations.ts'
import { assistant } from '../operations.ts'
import { blocksOf, type Dish, sectionOf, termsForm, termsIn, termsInstructions } from '../rules/photo-terms.ts'

const TOKENS = 8000
const PATIENCE_MS = 30_000

/** Returns the English words to search photos by, for each dish's id. Dishes for which the AI service gives no words are missing. */
export async function photoTerms(dishes: readonly Dish[]): Promise<Map<string, string>> {
  if (!hasAi()) return new Map()
  const model = modelFor('questions')
  const blocks = await Promise.all(
    blocksOf(dishes).map(async block => {
      const answer = await askAi(
        '/v1/chat/completions',
        {
          model,
          ...modelParams(model, TOKENS),
          response_format: { type: 'json_schema', json_schema: termsForm },
          messages: [
            { role: 'system', content: termsInstructions },
            { role: 'user', content: JSON.stringify(block) },
          ],
        },
        PATIENCE_MS,
      )
      const read = answer.failed ? undefined : asRecord(String(answer.reply.choices?.[0]?.message?.content ?? ''))
      if (!read) console.error('photo terms', answer.failed ?? 'unreadable')
      return termsIn(read)
    }),
  )
  return new Map(blocks.flat())
}

type Photos = Pick<WorkOf<typeof assistant>, 'menuCategoryTerms' | 'menuPhotoOptions' | 'refreshMenuPhotos'>

/** Returns the operations that search photos for dishes and sections of a menu. */
export function menuPhotoWork({ cloud }: Pick<Host, 'cloud'>): Photos {
  async function send<Args, Answer>(row: Forwarded<Args, Answer>, args: Args) {
    const reply = await cloud.send(row, args)
    if (row.done(reply)) return row.answer(reply)
    return typeof row.otherwise === 'function' ? (row.otherwise as (message: string) => Answer)(reply.message ?? '') : row.otherwise
  }
  return {
    async menuCategoryTerms({ categories }) {
      const named = listIn<string>(categories).filter(Boolean)
      const terms = await photoTerms(named.map(sectionOf))
      return Object.fromEntries(named.flatMap(category => (terms.has(`cat:${category}`) ? [[category, terms.get(`cat:${category}`)!]] : [])))
    },
    async menuPhotoOptions({ kind, id, name, category }) {
      const terms = await photoTerms([{ id: 'x', name, category: kind === 'cat' ? sectionOf(name).category : category }])
      return send(assistant.termedPhotoOptions, { kind, id, name, category, photo_query: terms.get('x') ?? '' })
    },
    async refreshMenuPhotos(asked) {
      const items = listIn<{ id: number; name: string; category: string }>(asked.items)
      const named = listIn<string>(asked.categories).filter(Boolean)
      const terms = await photoTerms([...items.map(({ id, name, category }) => ({ id: String(id), name, category })), ...named.map(sectionOf)])
      return send(assistant.refreshTermedPhotos, {
        items: items.map(({ id }) => ({ id, photo_query: terms.get(String(id)) ?? '' })),
        categories: named.map(category => ({ category, photo_query: terms.get(`cat:${category}`) ?? '' })),
      })
    },
  }
}
