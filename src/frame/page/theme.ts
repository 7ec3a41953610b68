import { followNotice } from '../../toolkit/page/notices.ts'
import { themeOn } from '../rules/theme.ts'
import './theme.css'

/** Changes the page's background when the host's notice says that the user has chosen another one. The host writes the first background into the page. */
export function installTheme() {
  const root = document.documentElement
  followNotice('theme', theme => {
    const { classes, style } = themeOn(document.body.dataset.screen!, theme)
    for (const [name, on] of Object.entries(classes)) root.classList.toggle(name, on)
    for (const [name, value] of Object.entries(style)) root.style.setProperty(name, value)
  })
}
