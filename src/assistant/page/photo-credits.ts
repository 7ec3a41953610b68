import { html } from '../../toolkit/rules/html.ts'

/** Names the sites that the photos are from. */
export const photoCredits = html`Photos from <a href="https://commons.wikimedia.org/" target="_blank" rel="noreferrer" tabindex="-1">Wikimedia Commons</a> / <a href="https://pixabay.com/" target="_blank" rel="noreferrer" tabindex="-1">Pixabay</a>.`
