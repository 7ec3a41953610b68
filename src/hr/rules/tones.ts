import { html } from '../../toolkit/rules/html.ts'

/** Settled, waiting, wrong, passed, and two that only tell things apart. */
export type Tone = 'good' | 'warn' | 'bad' | 'off' | 'info' | 'violet'
export const pill = (text: string, tone: Tone) => html`<span class="badge-soft ${tone}">${text}</span>`
