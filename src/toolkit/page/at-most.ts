/** Waits for `work`, but no longer than so many milliseconds: then this resolves with undefined, while the work goes on. */
export const atMost = <Answer>(work: Answer | Promise<Answer>, ms: number) => Promise.race([work, new Promise<undefined>(late => setTimeout(late, ms))])
