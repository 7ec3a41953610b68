/** Of several answers on their way only that of the newest question counts: `const search = latest(text => ask('find', text), showRows)`. */
export function latest<Asked extends unknown[], Answer>(ask: (...asked: Asked) => Promise<Answer>, use: (answer: Answer) => void) {
  let newest = 0
  return async (...asked: Asked) => {
    const turn = ++newest
    try {
      const answer = await ask(...asked)
      if (turn === newest) use(answer)
    } catch (error) {
      if (turn === newest) throw error
    }
  }
}
