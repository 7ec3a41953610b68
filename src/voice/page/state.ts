// The state of voice billing on this page. What belongs to one bill is in `desk.ts`.

export const voice = {
  /** Voice billing is on, and has the microphone. */
  active: false,
  paused: false,
  /** What keeps it from hearing: "Reconnecting…". */
  hindered: '',
  /** Sentences that are being heard or understood. */
  busy: 0,
  /** Somebody speaks now. */
  speaking: false,
  /** It hears and understands on this PC, and nothing leaves it. */
  offline: false,
  /** How long this PC took to hear the last sentence. */
  hearMs: 0,
  /** How many sentences were heard since the last report of what was used. */
  sentences: 0,
  /** The sentence that is being handled. */
  heard: '',
  /** When a sentence last led to something. */
  actedAt: Number.NEGATIVE_INFINITY,
  /** When the user last asked for another bill, such as the previous one. The page loads anew for that bill, and voice billing then goes on. */
  turnedAt: Number.NEGATIVE_INFINITY,
  /** The microphone goes off some time after this. */
  idleFrom: 0,
}
/** Keeps the microphone on for another two minutes. */
export const renewIdle = () => void (voice.idleFrom = Date.now())
