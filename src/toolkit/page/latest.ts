/**
 * Returns a function that calls `ask` and gives the answer to `use`: `const search = latest(text => ask('find', text), showRows)`. A new call drops the answer
 * or error of earlier ones. `wait`: runs at each call before the answer comes, such as to clear old rows.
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
