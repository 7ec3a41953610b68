// Trims the company's terms for a bill.
const blank = String.raw`(?:\s|&nbsp;|<br\s*/?>)`
const emptyBlock = String.raw`<(?:p|div)\b[^>]*>${blank}*</(?:p|div)>`
const emptyBlocks = new RegExp(emptyBlock, 'gi')
const emptyEnds = new RegExp(`^(?:${blank}|${emptyBlock})+|(?:${blank}|${emptyBlock})+$`, 'gi')

/** Returns the terms without the empty paragraphs that the editor leaves at both ends. They were made safe before. */
export const trimmedTerms = (terms: string) => terms.replace(emptyEnds, '')
/** Returns the terms without any empty paragraph, also between others. */
export const compactTerms = (terms: string) => trimmedTerms(terms.replace(emptyBlocks, ''))
