// A key that is said: "alt G", "control shift S", "page down".

const letterNames: Record<string, string> = {
  ay: 'a',
  bee: 'b',
  be: 'b',
  see: 'c',
  sea: 'c',
  dee: 'd',
  ee: 'e',
  ef: 'f',
  eff: 'f',
  gee: 'g',
  ji: 'g',
  aitch: 'h',
  eye: 'i',
  jay: 'j',
  kay: 'k',
  el: 'l',
  ell: 'l',
  em: 'm',
  en: 'n',
  oh: 'o',
  pee: 'p',
  pea: 'p',
  cue: 'q',
  queue: 'q',
  are: 'r',
  ar: 'r',
  es: 's',
  ess: 's',
  tee: 't',
  tea: 't',
  you: 'u',
  vee: 'v',
  ex: 'x',
  why: 'y',
  zed: 'z',
  zee: 'z',
}
const modifiers = { alt: /^(?:alt|alter|olt|option)$/, ctrl: /^(?:control|ctrl|contrl|ctl)$/ }

/** Returns the key that a clause names, written as "alt+g", "f5" or "pagedown". Undefined when the clause names no key. */
export function spokenKey(clause: string) {
  const said = clause
    .replace(/^(?:press|shortcut|key|hit) /, '')
    .replace(/ *(?:\+|\bplus\b) */g, ' ')
    .replace(/ (?:key|button)$/, '')
    .trim()
  if (/^(?:page ?up|page ?down|esc|escape|enter|tab)$/.test(said)) return said.replace(' ', '')
  if (said === 'shift tab') return 'shift+tab'
  const [, number] = /^f ?(\d{1,2})$/.exec(said) ?? []
  if (number) return Number(number) >= 1 && Number(number) <= 12 ? `f${Number(number)}` : undefined
  const [first, ...rest] = said.split(' ')
  const modifier = Object.entries(modifiers).find(([, words]) => words.test(first!))?.[0]
  const shift = rest.length === 2 && rest[0] === 'shift'
  const key = rest.at(-1)
  if (!modifier || !key || rest.length > (shift ? 2 : 1)) return
  const pressed = /^[a-z0-9]$/.test(key) ? key : letterNames[key]
  return pressed && [modifier, shift && 'shift', pressed].filter(Boolean).join('+')
}
