import { html } from '../../toolkit/rules/html.ts'

/** Where photos come from. */
export const photoCredits = html`Photos from <a href="https://commons.wikimedia.org/" target="_blank" rel="noreferrer" tabindex="-1">Wikimedia Commons</a> / <a href="https://pixabay.com/" target="_blank" rel="noreferrer" tabindex="-1">Pixabay</a>.`
