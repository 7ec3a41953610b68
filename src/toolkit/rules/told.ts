/**
 * What the host has to say to every page, a row each. Host work says it with `host.tell('unfinished', 2)`: an open page hears it at once, later ones have
 * it in their HTML. A page follows with `whenTold('unfinished', count => …)`.
 */
export interface Told {
  /** How many documents a save that was cut off has left incomplete. */
  unfinished: number
}
