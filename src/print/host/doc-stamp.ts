// Writes each document's stamp: it learns which record the document prints while that is being made. Several can be made at once without mixing up.
import { AsyncLocalStorage } from 'node:async_hooks'
import type { Cloud } from '../../core/host/cloud.ts'
import type { AroundDocument } from '../../core/host/dispatcher.ts'
import type { Session } from '../../core/host/session.ts'
import { createdText, dateTimeText } from '../../toolkit/rules/calendar.ts'
import type { ApiReply } from '../../toolkit/rules/operations.ts'
import { type DocumentMade, print, type StampedRecord } from '../operations.ts'
import type { InvoiceData, PrintMeta } from '../rules/document.ts'
import { type Dine, dineLine, dineOf, type Hint, type Made, stampLine } from '../rules/stamp.ts'

/** How long the user's name may take: the kitchen waits for its ticket, whoever has sent it. */
const NAME_MS = 2000

interface Context {
  hint?: Hint
  meta?: PrintMeta
  dine?: Dine
  /** The stamp, worked out once and anew when the context changes. */
  stamp?: Promise<string>
}

export type DocStamp = ReturnType<typeof openDocStamp>

/**
 * Returns functions for stamps. A stamp is a document's line "Created on: … | Created by: …". `currentStampText` returns a stamp only within the work of
 * `around`.
 */
export function openDocStamp(cloud: Cloud, session: Session) {
  const contexts = new AsyncLocalStorage<Context>()
  /** The names of users, by company and id. */
  const names = new Map<string, string>()

  cloud.addStep((endpoint, _payload, { data }: ApiReply) => {
    const context = contexts.getStore()
    if (!context || !data || !['getPrintInvoiceMeta', 'getPrintMeta'].includes(endpoint)) return
    context.meta = data as PrintMeta
    context.stamp = undefined
  })

  const look = async (record: StampedRecord, patience?: number): Promise<Partial<DocumentMade>> => {
    const { success, data } = await cloud.send({ ...print.getDocStamp, patience }, record)
    return (success && (data as DocumentMade | null)) || {}
  }

  /** Returns the name of the user who is logged in; empty when nobody is, or the server doesn't say. */
  async function currentUserName() {
    const user = session.getUserDetails()
    if (!user) return ''
    const key = `${session.getSecureCode()}|${user.user_id}`
    const name = names.get(key) || (await look({}, NAME_MS)).printed_by_name || ''
    if (name) names.set(key, name)
    return name
  }

  async function made({ hint, meta }: Context): Promise<Made> {
    const from = (stored = '', by = '', user = '') => ({ at: createdText(stored), by, user })
    if (hint?.type === 'NOW') return { at: dateTimeText(new Date()), user: '' }
    if (hint) {
      const record = { doc_type: hint.type, ref_num: String(hint.num ?? ''), ref_id: Number(hint.id) || 0, org_new_stat: hint.org_new_stat ?? 0 }
      const { created_at, created_by_name, printed_by_name } = session.getUserDetails() ? await look(record) : {}
      return from(created_at, created_by_name, printed_by_name)
    }
    const { f_name = '', l_name = '' } = meta?.user ?? {}
    return from(meta?.created_time, meta?.created_by_name || `${f_name} ${l_name}`.trim(), meta?.printed_by_name)
  }

  const resolveStamp = async (context: Context) => {
    const { at, by, user } = await made(context)
    const isNamed = user || (at && by)
    return stampLine({ at, by, user: isNamed ? user : await currentUserName() }, new Date())
  }
  /** Returns the stamp, or an empty text when it can't be had: a document without its stamp is better than none. */
  const stampOf = (context: Context) =>
    (context.stamp ??= resolveStamp(context).catch(error => {
      console.error('Stamp:', error)
      return ''
    }))

  return {
    /** Runs the work that makes a document. Only within it `setHint` and `currentStampText` know the document. */
    around: ((args, work) => {
      const { dine_info, invoiceData } = (args ?? {}) as Partial<InvoiceData> & { invoiceData?: InvoiceData }
      return contexts.run({ dine: dineOf(dine_info ?? invoiceData?.dine_info) }, work)
    }) as AroundDocument,
    /** Says which record the document prints, where its print data doesn't. */
    setHint(hint: Hint) {
      const context = contexts.getStore()
      if (!context) return
      context.hint = hint
      context.stamp = undefined
    },
    currentUserName,
    /** Returns the stamp of the document that is being made; empty outside of one. */
    async currentStampText() {
      const context = contexts.getStore()
      return context ? stampOf(context) : ''
    },
    currentDineText() {
      const context = contexts.getStore()
      return context ? dineLine(context.dine, dineOf(context.meta?.dine_info)) : ''
    },
    /** Returns the stamp for a document that a screen prints itself. */
    stampTextFor: (hint?: Hint) => stampOf(hint?.type ? { hint } : {}),
  }
}
