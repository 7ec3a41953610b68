// Plays lessons in a window of their own. There is only one: it plays the last list that any screen has sent.
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Page } from '../../shell/windows.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { lessons, type Playing } from '../operations.ts'
import { playAddress, toPlay, wayToOpen } from '../rules/video-link.ts'

const size = { width: 1240, height: 760 }
/** A player that hasn't opened by then is opened anew with the next press. */
const OPENS_MS = 5000
const isWeb = (address: string) => URL.canParse(address) && /^https?:$/.test(new URL(address).protocol)

/**
 * Returns the operations that play lessons in a window of their own (`work`). `framed` returns how a frame in that window may open an address, such as "pass"
 * or "nothing": see `wayToOpen`.
 */
export function lessonsWork({ cloud, session, windows, desktop }: Host) {
  let playing: Playing | undefined
  let player: Page | undefined
  let awaitedUntil = 0
  const isOpen = () => player !== undefined && !player.closed
  /** What the open player plays. */
  const state = () => (isOpen() ? playing : undefined)

  const work: WorkOf<typeof lessons> = {
    async tutorialsCustomerList() {
      try {
        if (!session.getSecureCode() || !session.getUserDetails()) throw new Refusal('Not logged in')
        return { success: true, ...(await cloud.must(lessons.lessonsOfCompany, undefined)) }
      } catch (error) {
        if (error instanceof Refusal) throw error
        console.error('tutorialsCustomerList:', error)
        throw new Refusal('Could not load tutorials')
      }
    },

    async tutorialPlay(asked, from) {
      const next = toPlay(asked)
      if (!next) throw new Refusal("This link can't be played")
      playing = next
      if (isOpen()) player!.tell('tutorialPlayerState', playing)
      else if (Date.now() < awaitedUntil)
        return { success: true } // it asks what plays when it is there
      else awaitedUntil = Date.now() + OPENS_MS
      await windows.beside('tutorial_player', size, from)
      return { success: true }
    },
    async tutorialPlayerInit() {
      if (!isOpen()) player = await windows.pageBeside('tutorial_player') // add-ons ask from other pages, too
      if (isOpen()) awaitedUntil = 0
      return state() ?? null
    },
    tutorialPlayerSelect(index, from) {
      const now = state()
      if (!now?.list[index]) return null
      playing = { ...now, index }
      if (from !== player) player!.tell('tutorialPlayerState', playing) // add-ons choose from other pages, too
      return playing
    },
    tutorialOpenExternal: async address => isWeb(address) && desktop.browse(address),
  }

  return {
    work,
    /**
     * Returns how a frame may open this address, and opens it in the browser if it belongs there. `holds`: true for the page that has the frame. Undefined when
     * that page isn't the player.
     */
    async framed(url: URL, isRedirect: boolean, holds: (page: Page) => Promise<boolean>) {
      const now = state()
      if (!now || !(await holds(player!))) return
      const lesson = now.list[now.index]!
      const way = wayToOpen(lesson, url, isRedirect || url.href === new URL(playAddress(lesson)!).href)
      if (way !== 'outside') return way
      if (isWeb(url.href)) void desktop.browse(url.href)
      return 'nothing'
    },
  }
}
