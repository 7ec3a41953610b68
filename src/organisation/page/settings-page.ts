// Lets other folders add to the Settings screen: each `settings.addon.ts` calls `settingsPage.on`.
import type { Section, SettingName } from '../../core/rules/settings.ts'
import { hook } from '../../toolkit/page/hook.ts'
import type { Markup } from '../../toolkit/rules/html.ts'

/** A setting of this PC. It is saved at once, and not with the company's settings. */
export type Preference = Switch | Choice

interface Named {
  id: string
  section: Section
  label: string
  about: string
}
interface Switch extends Named {
  value: boolean
  /** Saves the switch, and returns its new state. Throws when nothing has changed, with the reason. */
  save(on: boolean): Promise<boolean>
}
interface Choice extends Named {
  value: string
  /** The texts of the choices, by the values that are saved. */
  options: Readonly<Record<string, string>>
  save(value: string): Promise<string>
}

/** A part of a section with its own look, which saves its entries itself. */
export interface OwnPart {
  section: Section
  markup: Markup
  /** Runs when the part is on the page. */
  placed(part: HTMLElement): void
}

export interface SettingsPage {
  /** The controls for settings with several choices: radios or a list box, named after the setting. A setting without a control isn't shown. */
  choices: Partial<Record<SettingName, Markup>>
  preferences: Preference[]
  parts: OwnPart[]
}

export const settingsPage = hook<SettingsPage>()
