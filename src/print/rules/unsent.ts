/** Said of what would go by mail in a company whose letters become files. */
export const noMailServer = 'Not sent: no mail server is set up'
