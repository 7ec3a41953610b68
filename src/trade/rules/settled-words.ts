/**
 * Returns `text`, a sentence that a document can't change, followed by `by`, the documents that have settled it. `by` is true where the server doesn't name
 * them.
 */
export const settledWords = (text: string, by: string | true) => (by === true ? text : `${text} ${by}`)
