// Plays a program that holds files, as virus scanners do on Windows: meanwhile they can't be renamed or deleted.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { onTestFinished } from 'vitest'

const codes = ['EPERM', 'EACCES', 'EBUSY']

/** Holds the files that have `part` in their path, for so many tries, and returns what lets them go. */
export function hold(part: string, tries = Number.POSITIVE_INFINITY, code?: string) {
  const { renameSync, rmSync } = fs
  const { rm } = fs.promises
  let tried = 0
  const refuse = (path: fs.PathLike) => {
    if (String(path).includes(part) && tried++ < tries)
      throw Object.assign(new Error('Another program holds it'), { code: code ?? codes[tried % codes.length] })
  }
  function patch(by: object, promised: object) {
    Object.assign(fs, by)
    Object.assign(fs.promises, promised)
    syncBuiltinESMExports()
  }
  patch(
    {
      renameSync(from: fs.PathLike, to: fs.PathLike) {
        refuse(from)
        renameSync(from, to)
      },
      rmSync(path: fs.PathLike, how?: fs.RmOptions) {
        refuse(path)
        rmSync(path, how)
      },
    },
    {
      async rm(path: fs.PathLike, how?: fs.RmOptions) {
        refuse(path)
        await rm(path, how)
      },
    },
  )
  const letGo = () => patch({ renameSync, rmSync }, { rm })
  onTestFinished(letGo)
  return letGo
}
