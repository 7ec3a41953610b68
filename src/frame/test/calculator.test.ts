import { expect, test } from 'vitest'
import { afterKey, empty, shown } from '../rules/calculator.ts'

const words: Record<string, string> = { '%': 'percent', '<': 'backspace', c: 'clear' }
const after = (keys: string) => shown([...keys].reduce((sum, key) => afterKey(sum, words[key] ?? key), empty))

test.each([
  ['', '0'],
  ['7+*3=', '21'],
  ['2+3*4=', '14'],
  ['8/4/2-3=', '−2'],
  ['0.1+0.2=', '0.3'],
  ['1/3=', '0.3333333333'],
  ['9-=', '9'],
  ['05=', '5'],
  ['-5+2=', '−3'],
  ['2*3', '2×3'],
  ['..5.', '0.5'],
  ['5/0=', 'Error'],
  ['5/0=+', '0'],
  ['5/0=2', '2'],
  ['5/0%', 'Error'],
  ['6=2', '2'],
  ['6=+2=', '8'],
  ['50%2', '0.52'],
  ['50=%2', '2'],
  ['5+%', '5+'],
  ['200+10%', '2.1'],
  ['1.1%', '0.011'],
  ['12<', '1'],
  ['12c', '0'],
  ['1000000000000*1000000000000=', '1000000000000000000000000'], // never as 1e+24
  ['0.00000001%%%%%%%', '0.0000000000000000000001'],
])('%s shows %s', (keys, display) => expect(after(keys)).toBe(display))
