// Tells the user where the one-time password is when no mail server is set up: in a file on this PC.
import { otpGiven } from '../../core/page/login-card.ts'
import { ask } from '../../toolkit/page/ask.ts'

otpGiven.on(async () => {
  const folder = await ask('lettersIn')
  if (folder) return { said: 'No mail server is set up: the OTP is in a letter on this PC', hint: `Read the 6 digits in the newest file in ${folder}` }
})
