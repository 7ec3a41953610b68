// Searches while the user types, but only once he stops for a moment: a search at each key would hold up the next one.
import { plainName } from '../rules/name-master.ts'

/** Milliseconds without a key before the search. */
const pause = 250

/**
 * Calls `find` when the user has typed into a search box and stops for a moment. The returned `text()` is what to search for. `searches`: false while the box
 * counts as empty.
 */
export function typedSearch(box: HTMLInputElement | undefined, find: () => void, searches = () => true) {
  let waiting: ReturnType<typeof setTimeout> | undefined
  let isIgnored = false
  /** Doesn't search for what was just typed, because the caller does. */
  function stopWaiting() {
    clearTimeout(waiting)
    waiting = undefined
  }
  function findNow() {
    stopWaiting()
    find()
  }
  box?.addEventListener('input', () => {
    isIgnored = false
    stopWaiting()
    waiting = setTimeout(findNow, pause)
  })
  return {
    /** Returns the text to search for. */
    text: () => (isIgnored || !searches() ? '' : plainName(box?.value ?? '')),
    /** Takes the box for empty until the user types there again. */
    ignore: () => void (isIgnored = true),
    stopWaiting,
    /** Searches at once for what was just typed. */
    hurry: () => waiting && findNow(),
  }
}
