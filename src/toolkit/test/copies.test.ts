import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { fileName } from '../../core/host/json-file.ts'
import { openSession } from '../../core/host/session.ts'
import { openCopies } from '../host/copies.ts'

const [asha, esha] = [1, 5].map(user_id => ({ user_id, user_type: user_id, desk_auth_key: `key-${user_id}` })) as [Login, Login]
type Login = { user_id: number; user_type: number; desk_auth_key: string }

function aPC() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const session = openSession(folder)
  onTestFinished(() => {
    session.close()
    rmSync(folder, { recursive: true, force: true })
  })
  session.setSecureCode('NIVRA1')
  session.login(asha)
  return { folder, session }
}

test('the copy of the day book is deleted with the login that read it; catalogues are there for the next shift, and for nobody in between', () => {
  const { folder, session } = aPC()
  const copyOf = openCopies({ folder, session })
  const kept = () => ['getDayBook', 'getProducts'].filter(key => copyOf(key).read())
  for (const key of ['getDayBook', 'getProducts']) copyOf(key).write(Buffer.from(key))
  session.refresh({ ...asha, secure_code: 'NIVRA1' }, { ...asha, stat: 1 })
  expect(kept()).toEqual(['getDayBook', 'getProducts'])
  expect(openCopies({ folder, session })('getDayBook').read()).not.toBeNull() // Nivra starts anew

  const late = copyOf('getDayBook')
  session.logout()
  expect(kept()).toEqual([])
  session.login(esha)
  late.write(Buffer.from('wages'))
  expect(kept()).toEqual(['getProducts'])
  session.login(asha)
  expect(kept()).toEqual(['getProducts'])

  copyOf('getDayBook').write(Buffer.from('wages'))
  for (const key of ['getDayBook', 'getProducts']) copyOf(key).removeOfLogin()
  expect(kept()).toEqual(['getProducts'])
})

test('a copy of the day book that an earlier version has left is deleted', () => {
  const { folder, session } = aPC()
  const old = join(folder, 'read-cache', 'NIVRA2', `${fileName('getDayBook')}.gz`)
  mkdirSync(join(old, '..'), { recursive: true })
  writeFileSync(old, 'wages')
  openCopies({ folder, session })
  expect(existsSync(old)).toBe(false)
})
