/** Returns why a document can't change, and behind it what has settled it, where the server tells that. */
export const settledWords = (text: string, by: string | true) => (by === true ? text : `${text} ${by}`)
