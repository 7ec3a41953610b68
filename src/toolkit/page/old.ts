/** True when the page has read something more than a minute ago: another counter may have changed it since. `readAt`: when that was, by `Date.now()`. */
export const isOld = (readAt: number) => Date.now() - readAt > 60_000

/** Calls `read` when the user comes to a select whose choices were read more than a minute ago: another counter may have entered new ones since. */
export function renewChoices(select: HTMLSelectElement, read: () => unknown) {
  let readAt = Date.now()
  select.parentElement!.addEventListener('focusin', () => {
    if (!isOld(readAt)) return
    readAt = Date.now()
    void read()
  })
}
