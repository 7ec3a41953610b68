import { monogram } from '../../toolkit/rules/names.ts'

/** Shows the company's initials in place of its logo in a frame. Call this when the logo can't be loaded. */
export function showInitials(logo: Element) {
  const name = logo.closest('.fr-org')!.querySelector('.fr-org-name')!.textContent
  logo.replaceWith(Object.assign(document.createElement('span'), { className: 'fr-logo fr-initials', textContent: monogram(name) }))
}
