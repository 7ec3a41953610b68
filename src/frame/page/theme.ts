import { followNotice } from '../../toolkit/page/notices.ts'
import { themeOn } from '../rules/theme.ts'
import './theme.css'

/** Changes a page's background when the user selects another. The host has written the one of the moment into the page. */
export function installTheme() {
  const root = document.documentElement
  followNotice('theme', theme => {
    const { classes, style } = themeOn(document.body.dataset.screen!, theme)
    for (const [name, on] of Object.entries(classes)) root.classList.toggle(name, on)
    for (const [name, value] of Object.entries(style)) root.style.setProperty(name, value)
  })
}
