import { settingsOf } from '../../core/rules/settings.ts'
import { ask } from '../../toolkit/page/ask.ts'

/** True when ledgers open on pages of their own, false when they open as books in a pop-up. */
export const hasLedgerPages = async () => settingsOf(await ask('getSettings')).financial_statements_new_style_enabled
