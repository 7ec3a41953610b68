/** Why a document stays as it is, and behind it what has settled it since, where the server tells that. */
export const settledWords = (text: string, by: string | true) => (by === true ? text : `${text} ${by}`)
