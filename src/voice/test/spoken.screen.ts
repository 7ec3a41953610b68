// The Sales page with an ear that hears what a test writes.
import { publish } from '../../toolkit/page/publish.ts'
import type { ParseAsked } from '../operations.ts'
import type { FromEar } from '../page/ear.ts'
import { offerVoice } from '../page/offer.ts'
import type { VoiceCommand } from '../rules/command.ts'

let page: FromEar
/** What the service was asked, and what it answers to a sentence. */
const asked: ParseAsked[] = []
const answers: Record<string, VoiceCommand[]> = {}
const reports: object[] = []
/** Nothing speaks here: what was to be said. */
const aloud: string[] = []
speechSynthesis.speak = ({ text }) => void aloud.push(text)
publish({ hear: (text: string) => page.heard(text), asked, answers, reports, aloud })

offerVoice(async () => ({
  async open(from, _end) {
    page = from
    page.mode('live')
  },
  pause() {},
  resume() {},
  async parse(question) {
    asked.push(question)
    return { success: true, commands: answers[question.text!] ?? [] }
  },
  report: used => void reports.push(used),
  openSettings() {},
}))
await import('../../billing/page/billing.screen.ts')
