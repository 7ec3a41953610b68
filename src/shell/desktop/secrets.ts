// Seals texts so that only this user can read them, on this PC.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

export interface Secrets {
  /** Returns the sealed text; null where this PC can't keep a secret now. */
  seal(text: string): Promise<Buffer | null>
  /** Returns the text; null when it was sealed elsewhere, or is damaged. */
  unseal(sealed: Buffer): Promise<string | null>
}

const IV = 12
const TAG = 16

/** Returns functions that seal and unseal texts, with the key that `findKey` finds. They return null when that isn't possible. */
export function openSecrets(findKey: () => Promise<Buffer>): Secrets {
  let key: Promise<Buffer> | undefined
  const withKey = async <T>(work: (key: Buffer) => T) => {
    try {
      key ??= findKey()
      key.catch(() => (key = undefined)) // the key is asked for again next time
      return work(await key)
    } catch (error) {
      console.error('The secret store:', error)
      return null
    }
  }
  return {
    seal: text =>
      withKey(key => {
        const iv = randomBytes(IV)
        const cipher = createCipheriv('aes-256-gcm', key, iv)
        const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
        return Buffer.concat([iv, cipher.getAuthTag(), sealed])
      }),
    unseal: sealed =>
      withKey(key => {
        const opened = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, IV), { authTagLength: TAG }).setAuthTag(sealed.subarray(IV, IV + TAG))
        return Buffer.concat([opened.update(sealed.subarray(IV + TAG)), opened.final()]).toString('utf8')
      }),
  }
}
