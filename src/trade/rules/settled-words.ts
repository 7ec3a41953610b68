/**
 * Returns `text`, a sentence that a document can't change, followed by `by`, the server's words on what has settled it. `by` is true where the server has none.
 */
export const settledWords = (text: string, by: string | true) => (by === true ? text : `${text} ${by}`)
