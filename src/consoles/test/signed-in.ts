import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'

const people = { support: 'support@nivra.test', auditor: 'farid@nivra.test', owner: 'dev@nivra.test' }

/** Opens a console and signs in as its user does: e-mail, password, one-time password. `as`: the company's user who is logged in at this PC. */
export async function signedIn(mode: keyof typeof people, { as = null, ...more }: { as?: number | null; cloud?: PracticeCloud; now?: string } = {}) {
  const nivra = await openScreen(mode, { as, ...more })
  const { page, cloud } = nivra
  await page.waitForSelector('#loginEmail:focus')
  await page.keyboard.type(`${people[mode]}\nnivra123\n`)
  await page.waitForSelector('#paneLoginOtp.active')
  await page.keyboard.type('123456\n')
  await page.waitForSelector('.client')
  return {
    ...nivra,
    at: (name: string) => page.waitForFunction(name => location.pathname === `/${name}`, {}, name),
    says: (selector: string, wanted: string) =>
      page.waitForFunction((selector, wanted) => document.querySelector(selector)?.textContent.includes(wanted), {}, selector, wanted),
    sent: (name: string) => cloud.log.filter(({ endpoint }) => endpoint === name),
  }
}
