// Voice without the internet. The user turns it on for this PC, the speech model is downloaded once, and then this PC hears and understands by itself.
import { ask } from '../../toolkit/page/ask.ts'
import { latestNotice } from '../../toolkit/page/notices.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { OfflineStatus, ParseAnswer } from '../operations.ts'
import type { Known } from '../rules/known.ts'
import { bar } from './bar.ts'
import { kept } from './kept.ts'
import { questions } from './questions.ts'
import { fail, ok } from './say.ts'
import { voice } from './state.ts'

const wanted = kept('voiceBillingOffline')
const isWanted = () => wanted.read() === '1'
/** Set while the user waits for the download in this window. The next Sales page here goes on with it; other windows show nothing of it. */
const awaited = kept('voiceBillingOfflineAwaited', sessionStorage)

const sampleRate = 16_000
const inMb = (bytes: number) => Math.round(bytes / 1_048_576)

type Matcher = typeof import('./offline-match.ts').matcher
let matcher: Matcher | undefined
const load = () =>
  import('./offline-match.ts').then(
    loaded => void (matcher = loaded.matcher),
    error => console.warn(error),
  )

let status: OfflineStatus | undefined
async function look() {
  status = await ask('voiceOfflineStatus')
  paint()
  return status
}
function paint() {
  const title = isWanted()
    ? '💻 Offline voice is ON — English, free, runs on this PC (click for online voice)'
    : 'Online voice — click for 💻 Offline voice (English, free, runs on this PC)'
  bar.offline(status?.supported === true, isWanted(), title)
}
function choose(isOn: boolean) {
  wanted.write(isOn ? '1' : null)
  bar.putPast() // a warning, such as that of a stopped download, would stand above what this click has done
  paint()
}

async function download(renew: () => unknown) {
  awaited.write('1')
  showDownload({ done: status?.done ?? 0, total: status?.total ?? 0 })
  const { success, message } = await ask('voiceOfflineDownload').catch((error: Error) => ({ success: false, message: error.message }))
  if (!success && (await look()).downloading) return // only the request has failed
  // The notice of the end doesn't come when nothing had to be fetched, or when it says the same as the last one: the disk is still full.
  offline.follow(renew, success ? { ended: 'ready' } : { ended: 'stopped', why: message ?? '' })
}

/** Shows how far the download is, unless a question is open. */
function showDownload({ done, total }: { done: number; total: number }) {
  if (questions.open) return
  const percent = total ? Math.min(100, Math.floor((done * 100) / total)) : 0
  const figures = html`<b>⬇ Downloading offline voice… ${percent}%</b>
    <span class="vb-hint">${inMb(done)} of ${inMb(total)} MB — you can keep billing meanwhile</span>`
  const shown = document.querySelector('#vbDownload')
  if (shown) return void (shown.innerHTML = figures.text) // its button stays, and may just be pressed
  bar.ask(html`<span id="vbDownload">${figures}</span> <div class="vb-options few"><button type="button" tabindex="-1">✖ Cancel</button></div>`, () =>
    ask('voiceOfflineCancel').catch(() => {}),
  )
}

export const offline = {
  /** Shows how far the download is, and turns offline voice on at its end. `renew` starts voice billing anew, so that it hears in the chosen way. */
  follow(renew: () => unknown, fact = latestNotice('voiceOfflineProgress')) {
    if (!fact || !awaited.read() || !bar.isShown) return
    if ('done' in fact) return showDownload(fact)
    awaited.write(null)
    if (!questions.open) bar.ask()
    if (fact.ended === 'stopped') {
      void look()
      return fail(`Offline voice download stopped — ${fact.why?.replace(/\.$/, '') || 'please try again'}. Click 💻 to continue it.`, 'Download stopped.')
    }
    choose(true)
    ok('💻 Offline voice ready — English only')
    void look().then(renew)
  },

  /** Turns offline voice on or off. Without the speech model the user is asked to download it. */
  async toggle(renew: () => unknown) {
    if (status?.downloading && awaited.read()) return
    if (isWanted()) {
      choose(false)
      bar.log('Online voice on')
      return renew()
    }
    const { supported, ready, downloading, total } = await look()
    if (!supported) return fail("Offline voice isn't available on this computer yet")
    if (ready) {
      choose(true)
      bar.log('💻 Offline voice on — English only')
      return renew()
    }
    if (downloading) return awaited.read() ? undefined : download(renew) // another window began it
    if (questions.open) return fail('Answer the open question first, then click 💻 again')
    bar.ask(
      html`<b>💻 Offline voice (English) runs on this PC — free, and needs no internet while you bill.</b>
        <span class="vb-hint">One-time download, about ${inMb(total)} MB</span>
        <div class="vb-options few"><button type="button" data-answer="yes" tabindex="-1">⬇ Download</button
          ><button type="button" data-answer="no" tabindex="-1">✖ Not now</button></div>`,
      given => (given === 'yes' ? download(renew) : bar.ask()),
    )
  },

  look,

  /** Called when voice billing starts. True: it hears without the internet this time. */
  async begins() {
    voice.offline = false
    voice.hearMs = 0
    if (!isWanted()) return false
    const { supported, ready } = await look()
    if (!supported || !ready) {
      bar.log(`💻 Offline voice not ${supported ? 'downloaded' : 'available here'} — using online voice`)
      return false
    }
    voice.offline = true
    void load().then(() => matcher?.prepare())
    ask('voiceOfflineWarm').catch(() => {})
    return true
  },

  /** Returns what was said in a recording. */
  async hear(sound: Blob) {
    let samples: Float32Array<ArrayBuffer>
    try {
      const decoded = await new OfflineAudioContext(1, 1, sampleRate).decodeAudioData(await sound.arrayBuffer())
      samples = decoded.getChannelData(0)
    } catch (error) {
      console.warn(error)
      throw new Error('Could not read the microphone audio — please say it again')
    }
    const heard = await ask('voiceOfflineTranscribe', { samples: new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength) })
    if (!heard.success) throw new Error(heard.message)
    voice.hearMs = heard.ms ?? 0
    return heard.text
  },

  prepared(said: string, known: Known) {
    const box = document.activeElement as HTMLElement | null
    return matcher?.prepared(said, known, box?.dataset.for ?? box?.id) ?? said // a select has its cursor in the search box over it
  },

  /** Understands a sentence in place of the service. */
  async understand(said: string, known: Known): Promise<ParseAnswer> {
    if (!matcher) return { success: true, commands: [] }
    const { commands, lost } = await matcher.orders(said, known)
    for (const spoken of lost) bar.log(`Didn't catch ${spoken ? `"${spoken}"` : 'an item'} — say that item again`, 'err')
    return { success: true, commands }
  },
}
