// Adds up what billing by voice has cost, as each page reports it. Nivra's support team reads the sums.
import { today } from '../toolkit/rules/calendar.ts'
import { done, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

const counts = ['sentences', 'input_tokens', 'cached_tokens', 'output_tokens', 'ai_calls', 'stt_calls', 'estimated'] as const

export const voiceBilling: Subsystem = {
  tables: { voice_usage: columns({ whole: `user_id bill_id ${counts.join(' ')}`, money: 'cost_usd', text: 'use_date invoice_no' }) },
  answers: {
    async voiceUsageAdd_desk(sent, { db, user }) {
      const count = (name: string) => Math.max(0, Number(sent[name]) || 0)
      await db.insert('voice_usage', {
        user_id: user.id,
        use_date: today(new Date()),
        ...Object.fromEntries(counts.map(name => [name, Math.round(count(name))])),
        cost_usd: count('cost_usd'),
        bill_id: count('bill_id'),
        invoice_no: String(sent.invoice_no ?? ''),
      })
      return done()
    },
  },
}
