// What every screen wears, installed in this order. A fault in one never stops the page.
import { installAmountBoxes } from '../../toolkit/page/amount-boxes.ts'
import { installCurrencyBoxes } from '../../toolkit/page/currency-boxes.ts'
import { installDatePicker } from '../../toolkit/page/date-picker.ts'
import { installDateRange } from '../../toolkit/page/date-range.ts'
import { installEntryDates } from '../../toolkit/page/entry-dates.ts'
import { installKeys } from '../../toolkit/page/keys.ts'
import { installShownTexts } from '../../toolkit/page/shown-texts.ts'
import { installWatch } from '../../toolkit/page/watch.ts'
import { installTimes } from '../../toolkit/rules/times.ts'
import { installBack } from './back.ts'
import { installMenu } from './menu.ts'
import { installNetworkMonitor } from './network.ts'
import { installTitleBar } from './title-bar.ts'

type Installer = [name: string, install: () => void]

/** Only where someone is logged in. */
const frame: Installer[] = [
  ['title bar', installTitleBar],
  ['menu', installMenu],
  ['back', installBack],
  ['network', installNetworkMonitor],
]

const installers: Installer[] = [
  ['times', () => installTimes(Date)],
  ['date picker', installDatePicker],
  ['date range', installDateRange],
  ['keys', installKeys],
  ['watch', installWatch],
  ['entry dates', installEntryDates],
  ['amount boxes', installAmountBoxes],
  ['currency boxes', installCurrencyBoxes],
  ['shown texts', installShownTexts],
  ...(document.querySelector('.frame') ? frame : []),
]

for (const [name, install] of installers) {
  try {
    install()
  } catch (error) {
    console.error(name, error)
  }
}
