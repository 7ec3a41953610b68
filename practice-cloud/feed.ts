// The feed of Nivra's updates: `latest.yml`, and the installer that it names.
import { createHash, generateKeyPairSync, type KeyObject, sign } from 'node:crypto'
import { stringify } from 'yaml'
import { signedText } from '../src/frame/host/update-feed.ts'

export interface Version {
  version: string
  releaseNotes?: string
  mandatory?: boolean
  installer: string
  /** The key with which Nivra's makers sign an update. */
  key: KeyObject
}

export type Feed = ReturnType<typeof openUpdateFeed>

/** Opens the feed of Nivra's updates, which has version 1.0.0 at first. */
export function openUpdateFeed() {
  const files = new Map<string, Buffer>()
  function publish({ version, releaseNotes = '', mandatory = false, installer, key }: Version) {
    const path = `nivra-${version}.sh`
    const file = Buffer.from(installer)
    const sha512 = createHash('sha512').update(file).digest('base64')
    const signature = sign(null, signedText(version, sha512), key).toString('base64')
    files.set(path, file).set('latest.yml', Buffer.from(stringify({ version, path, sha512, releaseNotes, mandatory, signature })))
  }
  publish({ version: '1.0.0', installer: '#!/bin/sh\n', key: generateKeyPairSync('ed25519').privateKey })
  return {
    publish,
    get: (path: string) => files.get(path),
    /** Puts another file under a name that the feed has. */
    replace: (path: string, file: string) => void files.set(path, Buffer.from(file)),
  }
}
