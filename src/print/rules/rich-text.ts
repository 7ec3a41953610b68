// The company's terms as a bill prints them.
const blank = String.raw`(?:\s|&nbsp;|<br\s*/?>)`
const emptyBlock = String.raw`<(?:p|div)\b[^>]*>${blank}*</(?:p|div)>`
const emptyBlocks = new RegExp(emptyBlock, 'gi')
const emptyEnds = new RegExp(`^(?:${blank}|${emptyBlock})+|(?:${blank}|${emptyBlock})+$`, 'gi')

/** Terms come cleaned; their editor leaves empty paragraphs behind. */
export const trimmedTerms = (terms: string) => terms.replace(emptyEnds, '')
export const compactTerms = (terms: string) => trimmedTerms(terms.replace(emptyBlocks, ''))
