/**
 * Sets the clock of a program or a page so many milliseconds ahead of the PC's; it goes on from there. `ahead` may be a function that returns them. This runs
 * in pages too, so all that it needs is inside the function.
 */
export function setClock(ahead) {
  const PcDate = Date
  const now = () => PcDate.now() + (typeof ahead === 'function' ? ahead() : ahead)
  globalThis.Date = new Proxy(PcDate, {
    construct: (target, given, made) => Reflect.construct(target, given.length > 0 ? given : [now()], made),
    get: (target, name) => (name === 'now' ? now : Reflect.get(target, name)),
  })
}
