/** True when the page has read something more than a minute ago: another counter may have changed it since. `readAt`: when that was, by `Date.now()`. */
export const isOld = (readAt: number) => Date.now() - readAt > 60_000
