// Lets Ctrl+F and Alt+F12 open the filter that a page without lists has of its own: Home's sums of a period, or what an add-on has published.
import { addKeys } from '../../toolkit/page/keys.ts'
import { hasList, isFree } from '../../toolkit/page/list-filter.ts'

type Kind = 'basic' | 'advanced'

/** Calls the page's `TallyFilterPageHandler`. False when there is none, or when it returns false because it has nothing to filter. */
function openPageFilter(kind: Kind) {
  const { TallyFilterPageHandler: open } = window as { TallyFilterPageHandler?: (kind: Kind) => unknown }
  return typeof open === 'function' && open(kind)
}

/** Adds the keys. Call this after the list filter has added its own, which say that there is nothing to filter. */
export const installPageFilter = () =>
  addKeys(
    Object.entries({ 'Ctrl+F': 'basic', 'Alt+F12': 'advanced' } as const).map(([key, kind]) => ({
      key,
      layer: 'filter',
      when: () => isFree() && !hasList(),
      act: () => openPageFilter(kind),
    })),
  )
