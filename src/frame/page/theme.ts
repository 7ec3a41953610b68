import { ask } from '../../toolkit/page/ask.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import { themeOn } from '../rules/theme.ts'
import './theme.css'

/** Changes the page's background whenever the user chooses another one. */
export function installTheme() {
  const root = document.documentElement
  followNotice('theme', theme => {
    const { classes, style } = themeOn(document.body.dataset.screen!, theme)
    for (const [name, on] of Object.entries(classes)) root.classList.toggle(name, on)
    for (const [name, value] of Object.entries(style)) root.style.setProperty(name, value)
  })
  if (root.classList.contains('home-theme-image')) void ask('home-theme:get-sync') // the host sees whether the picture still exists
}
