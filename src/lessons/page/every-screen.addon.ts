// Leads from every screen of a company to its lessons: from the title bar, by a key, and by a round button where this very screen has some. Nothing shows until
// there are lessons, and no failure is shown.
import { addTitleIcon, askLater, setBadge, showIcon } from '../../frame/page/title-bar.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { once } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import type { Lessons } from '../operations.ts'
import { type Catalogue, catalogueFor } from '../rules/catalogue.ts'
import type { Drawer } from './drawer.ts'
import { roundButton } from './round-button.ts'

/**
 * Asks for the lessons and offers them in three places: an icon before the bell in the title bar,
 * a round button, and a key. `take` turns a successful reply into a catalogue, and the icon, the
 * button, the key and the drawer all go by that one catalogue. The drawer's own code is imported
 * when it is opened, so a screen on which nobody opens it doesn't wait for it.
 */
const screen = document.body.dataset.screen ?? ''
const title = 'Tutorials'

function install() {
  let catalogue: Catalogue | undefined
  let drawer: Drawer | undefined

  const icon = document.querySelector('#bellBtn')
    ? addTitleIcon({
        id: 'tutorialTitlebarBtn',
        icon: 'bi-mortarboard',
        title,
        badge: 'tutorialTitlebarCount',
        before: '#bellBtn',
        later: true,
        press: () => toggle(),
      })
    : undefined
  const round = roundButton(() => void open(true))

  // A refused reply leaves the last catalogue, and what is shown of it, as it was.
  function take(reply: Lessons) {
    if (!reply.success) return
    catalogue = catalogueFor(screen, reply)
    const { lessons, ownModules, ownLessons, lessonsOf } = catalogue
    if (icon) {
      showIcon(icon, lessons.length > 0)
      icon.title = `${title}${ownLessons.length > 0 ? ` — ${counted(ownLessons.length, 'video')} for this page` : ''} (Alt+Shift+T)`
      setBadge('tutorialTitlebarCount', ownLessons.length)
    }
    const names = ownModules.filter(({ key }) => lessonsOf(key).length > 0).map(({ name }) => name)
    // Without a video for this screen `show` gets false, which takes the button away. The icon
    // stays as long as there is any lesson.
    round.show(ownLessons.length > 0 && `${names.join(' / ')} tutorials · ${ownLessons.length} — drag to move`)
    drawer?.draw(catalogue)
  }

  const open = once(async (onlyOwn: boolean) => {
    if (!catalogue?.lessons.length) return
    const { openDrawer } = await import('./drawer.ts')
    drawer = openDrawer(catalogue, onlyOwn)
    // The drawer opens at once with the catalogue at hand. This second reading redraws it through
    // `take` if it is still open by then.
    void ask('tutorialsCustomerList').then(take) // what the team has added since
    await drawer.closed
    // From here on `toggle` opens the drawer again, and a late reply finds none to draw.
    drawer = undefined
  })
  const toggle = () => (drawer ? drawer.close() : void open(false))

  addKeys([{ key: 'Alt+Shift+T', says: title, layer: 'popup', when: () => !!catalogue?.lessons.length, act: toggle }])
  void askLater('tutorialsCustomerList').then(take)
}

const isExplained = screen && screen !== 'customer_events' && !screenAt(screen)?.bare
// A page may load this file twice.
if (window.parent === window && isExplained && !lacks('lessons') && !('__nivraTutorials' in window)) {
  // The mark is set before `install`, so a second run of this code stops at the check above.
  publish({ __nivraTutorials: true })
  install()
}
