// What later subsystems put on the Settings screen begins here: their `settings.addon.ts` listens.
import type { Section, SettingName } from '../../core/rules/settings.ts'
import { hook } from '../../toolkit/page/hook.ts'
import type { Markup } from '../../toolkit/rules/html.ts'

/** Something of this PC: saved at once, and never with the company's settings. */
export type Preference = Switch | Choice

interface Named {
  id: string
  section: Section
  label: string
  about: string
}
interface Switch extends Named {
  value: boolean
  /** Answers what holds from now on; an error says why nothing changed. */
  save(on: boolean): Promise<boolean>
}
interface Choice extends Named {
  value: string
  /** By the values that are saved. */
  options: Readonly<Record<string, string>>
  save(value: string): Promise<string>
}

/** A part of a section that looks and saves its own way. */
export interface OwnPart {
  section: Section
  markup: Markup
  /** It is on the page now. */
  placed(part: HTMLElement): void
}

export interface SettingsPage {
  /** The control of a choice: radios or a select, named after the setting. A choice without one isn't offered. */
  choices: Partial<Record<SettingName, Markup>>
  preferences: Preference[]
  parts: OwnPart[]
}

export const settingsPage = hook<SettingsPage>()
