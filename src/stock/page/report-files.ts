// A report's own files: the browser saves a text, the print dialog takes a page.

/** Offers a text as a file to save. */
export function download(text: string, name: string, type = 'text/csv') {
  const link = Object.assign(document.createElement('a'), { href: URL.createObjectURL(new Blob([text], { type })), download: name })
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
