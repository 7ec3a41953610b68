import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Documents } from '../../print/host/documents.ts'
import { write } from '../../print/host/files.ts'
import { hr } from '../operations.ts'
import { cleanName, extensionOf, uploadKinds } from '../rules/files.ts'

export const hrWork = ({ cloud, desktop }: Host, documents: Documents): WorkOf<typeof hr> => ({
  hrAnew: () => true, // its row ends what is kept
  async harloOpenFile(asked) {
    const file = await cloud.asNow().must(hr.harloFile, asked)
    if (!file) return { success: false, message: 'This file no longer exists' }
    const name = cleanName(file.file_name)
    const ext = extensionOf(name)
    const opens = uploadKinds.includes(ext) ? desktop.open : async () => true
    const saved = await documents.save({ name, kind: ext.toUpperCase() }, write(Buffer.from(file.b64, 'base64')), opens)
    return saved ? { success: true } : { success: false, canceled: true }
  },
})
