// Loaded before a program of the tests: its clock goes, but so many milliseconds ahead of the PC's.
const PcDate = Date
const ahead = Number(process.env.CLOCK_AHEAD ?? 0)
const now = () => PcDate.now() + ahead
globalThis.Date = new Proxy(PcDate, {
  construct: (target, given, made) => Reflect.construct(target, given.length > 0 ? given : [now()], made),
  get: (target, name) => (name === 'now' ? now : Reflect.get(target, name)),
})
