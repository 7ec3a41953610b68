/**
 * Returns a function that asks, and hands the answer to `use` only if no newer question was asked meanwhile: `const search = latest(text => ask('find',
 * text), showRows)`. `wait` runs as each question leaves, and can take away what is out of date by then.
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
