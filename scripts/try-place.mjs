/** Where the Nivra of `npm run try` listens: a place that only programs on this PC reach, and no web page. */
export const place = process.platform === 'win32' ? '\\\\.\\pipe\\nivra-try' : 'build/try.sock'
