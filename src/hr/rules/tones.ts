import { html } from '../../toolkit/rules/html.ts'

/** The colours of pills: settled, waiting, wrong, past, and two without a meaning of their own. */
export type Tone = 'good' | 'warn' | 'bad' | 'off' | 'info' | 'violet'
/** Returns a short text on a coloured ground. */
export const pill = (text: string, tone: Tone) => html`<span class="badge-soft ${tone}">${text}</span>`
