/**
 * Of several answers on their way only that of the newest question counts: `const search = latest(text => ask('find', text), showRows)`.
 * `wait` runs as each question leaves: it takes away what would stand under a title or a period that isn't its own.
 */
export function latest<Asked extends unknown[], Answer>(
  ask: (...asked: Asked) => Promise<Answer>,
  use: (answer: Answer) => void,
  wait?: (...asked: Asked) => void,
) {
  let newest = 0
  return async (...asked: Asked) => {
    const turn = ++newest
    wait?.(...asked)
    try {
      const answer = await ask(...asked)
      if (turn === newest) use(answer)
    } catch (error) {
      if (turn === newest) throw error
    }
  }
}
