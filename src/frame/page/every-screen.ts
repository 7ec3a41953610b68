// Installs what every screen has, in this order. A failing part never stops the page.
import { installAmountBoxes } from '../../toolkit/page/amount-boxes.ts'
import { installAnotherDay } from '../../toolkit/page/another-day.ts'
import { installBankRef } from '../../toolkit/page/bank-ref.ts'
import { cachedFirst } from '../../toolkit/page/cached-first.ts'
import { installCurrencyBoxes } from '../../toolkit/page/currency-boxes.ts'
import { installCutTexts } from '../../toolkit/page/cut-texts.ts'
import { installDatePicker } from '../../toolkit/page/date-picker.ts'
import { installDateRange } from '../../toolkit/page/date-range.ts'
import { installEntryDates } from '../../toolkit/page/entry-dates.ts'
import { installFields } from '../../toolkit/page/fields.ts'
import { installForms } from '../../toolkit/page/focus-flow.ts'
import { framedIn, passKeysOn } from '../../toolkit/page/framed.ts'
import { installIncomplete } from '../../toolkit/page/incomplete.ts'
import { installKeys } from '../../toolkit/page/keys.ts'
import { installListFilter } from '../../toolkit/page/list-filter.ts'
import { hideLoader, showLoader } from '../../toolkit/page/loader.ts'
import { isMac } from '../../toolkit/page/mac.ts'
import { installModals, installRecovery } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { installRememberedValues } from '../../toolkit/page/remembered-values.ts'
import { installReturnTrip } from '../../toolkit/page/return-trip.ts'
import { installSelects } from '../../toolkit/page/selects.ts'
import { installShownTexts } from '../../toolkit/page/shown-texts.ts'
import { installTouchKeyboard } from '../../toolkit/page/touch-keyboard.ts'
import { ui, warn } from '../../toolkit/page/ui.ts'
import { installUnsaved } from '../../toolkit/page/unsaved.ts'
import { installWatch } from '../../toolkit/page/watch.ts'
import { dateTimeText, formatDisplayDate, timeText } from '../../toolkit/rules/calendar.ts'
import { addInitialHits, nameMatch, nameRank, nameSort } from '../../toolkit/rules/names.ts'
import { installTimes } from '../../toolkit/rules/times.ts'
import { installAddOnSearch } from './add-on-search.ts'
import { installBack, installFreshBoxes } from './back.ts'
import { installClientPill } from './client-pill.ts'
import { FormEnterNav, installEnterNav } from './enter-nav.ts'
import { installFaults } from './faults.ts'
import { installKeyList } from './key-list.ts'
import { installLoginAgain } from './login-again.ts'
import { installMenu } from './menu.ts'
import { installNetworkMonitor } from './network.ts'
import { installNewDay } from './new-day.ts'
import { installNumberBoxes } from './number-boxes.ts'
import { installOpeningFocus } from './opening-focus.ts'
import { installOptionKey } from './option-key.ts'
import { installPageFilter } from './page-filter.ts'
import { installRail } from './rail.ts'
import { installRailKeys } from './rail-keys.ts'
import { installStandardKeys } from './standard-keys.ts'
import { installTheme } from './theme.ts'
import { installTitleBar } from './title-bar.ts'
import { installTools } from './tools.ts'
import { installUnfinished } from './unfinished.ts'
import { showUpdates } from './update.ts'

type Installer = [name: string, install: () => void]

/** For windows with Nivra's title bar and menu. */
const nivra: Installer[] = [
  ['shortcut rail', installRail],
  ['theme', installTheme],
  ['title bar', installTitleBar],
  ['tools', installTools],
  ['menu', installMenu],
  ['back', installBack],
  ['way back to the ledgers', installReturnTrip],
  ['network', installNetworkMonitor],
]
/** For every window in which someone is logged in. HR adds its navigation, search and badges in its own folder. */
const anyWindow: Installer[] = [
  ['unfinished saves', installUnfinished],
  ['client pill', installClientPill],
  ['login again', installLoginAgain],
  // Says where a file was saved, on PCs without a dialog that asks the user for the place.
  ['saved files', () => addEventListener('nivra:saved', ({ detail }: CustomEventInit<string>) => ui.toast('The file is in', 'info', detail, 8000))],
]
/** For pages with a title bar, and for those that another page frames. */
const page: Installer[] = [
  ['fresh boxes', installFreshBoxes],
  ['list filter', installListFilter],
  ['filter of a page without lists', installPageFilter],
  ['new day', installNewDay],
]

/** What add-ons of other makers find on `window`. */
const names = {
  formatDisplayDate,
  timeText,
  dateTimeText,
  cachedFirst,
  nivraNameMatch: nameMatch,
  nivraNameRank: nameRank,
  nivraNameSort: nameSort,
  nivraAddInitialHits: addInitialHits,
  FormEnterNav,
  showLoader,
  hideLoader,
  // An add-on that brings a helper of its own leaves it out where Nivra's runs already.
  __macOptionKey: { isMac },
  __inrCommaFormat: true,
  __inrBoxes: true,
  __nivraDatePicker: true,
  __dateRangeGuard: true,
  __fyDateGuard: true,
  __phoneGuard: true,
  __pinGuard: true,
  __panGuard: true,
  __gstGuard: true,
  __nivraListTools: true,
  __nivraTableSort: true,
  __nivraTouchKbGuard: true,
  __nivraDocStamp: true,
  __qtyCalcLoaded: true,
  __templatePicker: true,
}

/** A screen in a panel over another one, or framed by it, has no title bar, menu and rail of its own. */
const isFramed = framedIn() !== undefined
if (window.parent !== window) {
  document.documentElement.classList.add(isFramed ? 'framed' : 'in-panel')
  for (const part of document.querySelectorAll('.frame, .side-menu')) part.remove()
}
const wears = (frame: string) => document.querySelector(frame) !== null

const installers: Installer[] = [
  ['faults', installFaults],
  ['times', () => installTimes(Date)],
  ['names', () => publish(names)],
  ['option key', installOptionKey], // before anything that reads keys
  ['touch keyboard', installTouchKeyboard],
  ['date range', installDateRange],
  ['date picker', installDatePicker], // gets keys before the date range, which checks whole years
  ['dimmed pages', installRecovery],
  ['keys', installKeys],
  ['warnings', () => publish({ nivraWarn: warn })],
  ['watch', installWatch],
  ['another day', installAnotherDay],
  ['entry dates', installEntryDates],
  ['number boxes', installNumberBoxes], // sees the typed text before it is grouped
  ['amount boxes', installAmountBoxes],
  ['currency boxes', installCurrencyBoxes],
  ['shown texts', installShownTexts],
  ['cut texts', installCutTexts],
  ['modals', installModals],
  ['standard keys', installStandardKeys],
  ['keys that add-ons have put on the rail', installRailKeys],
  ['key list', installKeyList],
  ['remembered values', installRememberedValues],
  ['selects', installSelects],
  ['bank reference', installBankRef], // after the selects: its box is placed beside the one that replaces the selector
  ['forms of add-ons', installEnterNav],
  ['search boxes of add-ons', installAddOnSearch],
  ['forms', installForms],
  ['fields', installFields],
  ['incomplete forms', installIncomplete],
  ...(wears('.frame') ? nivra : []),
  ['update', showUpdates], // also before the login: a broken one may need it
  ...(wears('.custom-titlebar') ? anyWindow : []),
  // The support team's own masters have no title bar, but texts that may get lost.
  ...(wears('.custom-titlebar') || isFramed || document.body.dataset.kind === 'master' ? [['unsaved', installUnsaved] satisfies Installer] : []),
  ...(wears('.custom-titlebar') || isFramed ? page : []),
  ...(isFramed ? [['keys of the window', passKeysOn] satisfies Installer] : []),
  ['opening focus', installOpeningFocus],
]

for (const [name, install] of installers) {
  try {
    install()
  } catch (error) {
    console.error(name, error)
  }
}
