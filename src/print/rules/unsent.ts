/** The answer for a mail of a company without a mail server, whose letters become files. */
export const noMailServer = 'Not sent: no mail server is set up'
