// The users of the practice companies, with passwords that everybody may know.

/** The password of every user of the practice companies. */
export const practicePassword = 'nivra123'
/** No mail leaves this PC, so the one-time password is always the same. It is in the outbox too. */
export const practiceOtp = '123456'

export const users = [
  { id: 1, user_type: 1, email_id: 'asha@nivra.test', username: 'asha', mobile: '9845100001', f_name: 'Asha', l_name: 'Rao' },
  { id: 2, user_type: 2, email_id: 'bharat@nivra.test', username: 'bharat', mobile: '9845100002', f_name: 'Bharat', l_name: 'Shetty' },
  { id: 3, user_type: 3, email_id: 'chitra@nivra.test', username: 'chitra', mobile: '9845100003', f_name: 'Chitra', l_name: 'Iyer' },
  { id: 4, user_type: 4, email_id: 'dev@nivra.test', username: 'dev', mobile: '9845100004', f_name: 'Dev', l_name: 'Mehta' },
  { id: 5, user_type: 5, email_id: 'esha@nivra.test', username: 'esha', mobile: '9845100005', f_name: 'Esha', l_name: 'Naik' },
  { id: 6, user_type: 10, email_id: 'farid@nivra.test', username: 'farid', mobile: '9845100006', f_name: 'Farid', l_name: 'Khan' },
]
