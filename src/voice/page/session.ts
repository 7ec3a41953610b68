// Voice billing from its start to its end. It stays on from one bill to the next; the microphone goes off when nobody bills.

import type { OpenedSale } from '../../billing/page/sales-page.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import { html } from '../../toolkit/rules/html.ts'
import { bar } from './bar.ts'
import { control } from './commands.ts'
import { desk, workOn } from './desk.ts'
import { type Ear, type FromEar, type HearingMode, NotHearing } from './ear.ts'
import { undo } from './goods.ts'
import { heard } from './heard.ts'
import { resumes } from './kept.ts'
import { names } from './names.ts'
import { offline } from './offline.ts'
import { questions } from './questions.ts'
import { enqueue, later } from './queue.ts'
import { fail, say, speech, type VoiceMode } from './say.ts'
import { renewIdle, voice } from './state.ts'

const idleMs = 120_000
/** So much longer while somebody speaks. */
const speakingMs = 15_000
const checkMs = 5000
/** When the page closes within this time after the user has asked for another bill, it does so to open that bill. */
const turnMs = 15_000
/** A second click or key within this time is one too many. */
const twiceMs = 500

const modes: Record<HearingMode, string> = { live: '⚡ Live', normal: 'Normal', offline: '💻 Offline' }
const looks: Record<VoiceMode, [sign: string, title: string]> = {
  prompt: ['🔉', "Speaks questions & 'please repeat' only (click: speak everything)"],
  all: ['🔊', 'Speaks every result (click: mute)'],
  mute: ['🔇', 'Silent (click: speak questions only)'],
}

/** Prepares voice billing; `start` or `toggle` turns it on. Call `follow` with each bill that the page opens. `button` shows whether voice billing is on. */
export function openSession(ear: Ear, button: HTMLElement) {
  /** Ends all that the microphone does when it is aborted. */
  let end: AbortController | undefined
  let idle: ReturnType<typeof setInterval> | undefined
  /** Paused because the window is hidden, and not by the user. */
  let pausedByWindow = false
  let toggledAt = Number.NEGATIVE_INFINITY

  const page: FromEar = {
    heard: text => heard(text, ear.parse),
    speaking(is) {
      voice.speaking = is
      bar.refresh()
    },
    words: bar.heard,
    level: bar.level,
    status(text = '') {
      voice.hindered = text
      if (text && !voice.active) bar.status(text, 'busy')
      bar.refresh()
    },
    mode: now => bar.mode(modes[now]),
    log: bar.log,
    lost(why) {
      close()
      notHearing(why)
    },
    isSaying: speech.isAudible,
    vocabulary: names.vocabulary,
  }

  const showSpeaks = (mode = speech.mode) => bar.sign('vbSpeakBtn', ...looks[mode])
  const showPause = () => bar.sign('vbPauseBtn', voice.active && !voice.paused ? '⏸' : '▶')
  function showOn() {
    button.classList.toggle('on', voice.active)
    button.ariaPressed = String(voice.active)
    showPause()
  }

  function report(made: { bill_id?: number; invoice_no?: string } = {}) {
    const { sentences } = voice
    voice.sentences = 0
    ear.report({ sentences, ...made })
  }
  /** True while voice is working on a bill: what it has used is reported with that. */
  const isBilling = () => desk().isTouched && desk().bill.now.savedId === null && desk().bill.now.lines.length > 0

  async function start(goesOn = false) {
    if (end) return
    const own = new AbortController()
    end = own
    voice.hindered = ''
    bar.show({
      vbPauseBtn: () => (!voice.active ? start() : voice.paused ? resume() : pause()),
      vbUndoBtn: () => enqueue(undo),
      vbSpeakBtn: () => showSpeaks(speech.nextMode()),
      vbOfflineBtn: () => offline.toggle(renew),
      vbCloseBtn: stop,
    })
    showSpeaks()
    questions.clear()
    bar.ask()
    bar.putPast()
    bar.status('Asking for microphone…', 'busy')
    names.prepare()
    void offline.look()
    offline.follow(renew)
    try {
      await ear.open(page, own.signal)
    } catch (error) {
      if (own.signal.aborted) return
      end = undefined
      own.abort()
      return notHearing(error as Error)
    }
    if (own.signal.aborted) return
    Object.assign(voice, { active: true, paused: false, speaking: false })
    renewIdle()
    idle = setInterval(checkIdle, checkMs)
    showOn()
    bar.refresh()
    bar.log(
      goesOn
        ? `Ready for ${desk().bill.now.savedId === null ? 'the next' : 'this'} bill`
        : voice.offline
          ? '💻 Offline voice on — speak in English'
          : 'Voice Billing on — speak in any language',
    )
    if (document.hidden) hidden()
  }

  function notHearing(error: Error) {
    const why = error instanceof NotHearing ? error.why : undefined
    bar.status(why === 'off' ? 'Not set up yet' : why ? error.message : 'Microphone not available', 'error')
    showOn()
    if (why !== 'blocked') return fail(error.message)
    const place = /mac/i.test(navigator.userAgent)
      ? 'System Settings → Privacy & Security → Microphone → turn on NIVRA'
      : 'Windows Settings → Privacy & security → Microphone → allow desktop apps'
    fail(`Microphone is blocked — ${place}, then click 🎤 again`, 'Please allow the microphone.')
    const settings = html`<div class="vb-options few"><button type="button" tabindex="-1">⚙ Open Microphone Settings</button></div>`
    bar.ask(html`<b>🎤 Microphone is blocked</b> <span class="vb-hint">${place}</span>${settings}`, () => ear.openSettings())
  }

  function close() {
    if (voice.active && !isBilling()) report()
    end?.abort()
    end = undefined
    clearInterval(idle)
    Object.assign(voice, { active: false, paused: false, speaking: false, hindered: '' })
    pausedByWindow = false
    const now = desk()
    now.noted = []
    now.saves = undefined
    later.drop()
    questions.drop()
    resumes.write(null)
    bar.level(0)
    showOn()
  }
  /** Starts anew, so that the next sentence is heard in the way that was chosen meanwhile. */
  function renew() {
    if (!voice.active) return bar.status('Click ▶ or ALT+9 to speak', 'paused')
    close()
    return start()
  }
  function stop() {
    close()
    speech.cut()
    bar.hide()
  }

  function pause() {
    if (!voice.active || voice.paused) return
    voice.paused = true
    voice.speaking = false
    ear.pause()
    bar.level(0)
    showPause()
    bar.refresh()
  }
  function resume() {
    if (!voice.active || !voice.paused) return
    voice.paused = pausedByWindow = false
    renewIdle() // a pause is no idle time
    ear.resume()
    showPause()
    bar.refresh()
  }

  function checkIdle() {
    if (!voice.active || voice.paused || voice.busy > 0) return
    if (Date.now() - voice.idleFrom < idleMs + (voice.speaking ? speakingMs : 0)) return
    close()
    bar.status('Mic off (idle) — click ▶ or ALT+9', 'paused')
    bar.log('Mic turned off after 2 minutes without billing')
    say('Microphone off.', 'prompt')
  }

  function hidden() {
    if (document.hidden && voice.active && !voice.paused) {
      pause()
      pausedByWindow = true
    } else if (!document.hidden && pausedByWindow) resume()
  }
  document.addEventListener('visibilitychange', hidden)
  addEventListener('pagehide', () => {
    if (voice.sentences > 0 || voice.active) report()
    if (voice.active && Date.now() - voice.turnedAt < turnMs) resumes.write(String(Date.now()))
    end?.abort()
  })
  Object.assign(control, { pause, stop })
  followNotice('voiceOfflineProgress', fact => offline.follow(renew, fact))

  return {
    start,
    /** Turns voice billing on or off. The second click of a double click does nothing, nor does any while the microphone is only asked for. */
    toggle() {
      const now = performance.now()
      if (now - toggledAt < twiceMs) return
      toggledAt = now
      return voice.active || (end && voice.hindered) ? stop() : start()
    },
    /** Turns to the bill that is on the page now. */
    follow(opened: OpenedSale) {
      const now = workOn(opened)
      later.billEnds()
      questions.clear()
      questions.settle()
      let isNew = now.bill.now.savedId === null
      now.bill.saved.first(({ wasSaved }) => void (isNew = !wasSaved))
      now.payment.whenOpened(due => {
        if (!now.isTouched || !isNew) return
        now.isTouched = isNew = false
        report({ bill_id: due.id, invoice_no: due.number })
      })
      let known: unknown
      // A sale has changed the stock, and with it comes another list: it is read before the next sentence needs it.
      now.bill.whenChanged(() => {
        const { products } = now.bill.catalogue
        if (!voice.active || products === known) return
        known = products
        names.prepare()
      })
    },
    /** Call this when the page shows its next document. */
    renewed() {
      resumes.write(null)
      if (voice.active) bar.log('Ready for the next bill')
    },
  }
}
