// Tells the user where the one-time password is while no mail can bring it: the Shop Server shows it.
import { otpGiven } from '../../core/page/login-card.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { otpShown } from '../rules/standing.ts'

otpGiven.on(async () => otpShown(await ask('chip')))
