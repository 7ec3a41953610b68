// While the internet is down no mail brings a one-time password: the Shop Server shows it.
import { otpGiven } from '../../core/page/login-card.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { otpShown } from '../rules/standing.ts'

otpGiven.on(async () => otpShown(await ask('chip')))
