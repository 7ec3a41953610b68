// Sound as figures: how loud it is, where a sentence begins and ends, and what the service takes. Samples lie between -1 and 1.

export const liveRate = 24_000

/** Returns how loud these samples are on average, from 0 to 1. */
export function loudness(samples: Float32Array) {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return Math.sqrt(sum / (samples.length || 1))
}

/** Returns samples as bytes for the live line: 16 bits, 24,000 a second, low byte first. `rate`: the number of given samples in a second. */
export function toPcm16(samples: Float32Array, rate = liveRate): Uint8Array {
  const ratio = rate / liveRate
  const bytes = new DataView(new ArrayBuffer(Math.floor(samples.length / ratio) * 2))
  for (let at = 0; at < bytes.byteLength; at += 2) {
    const sample = Math.max(-1, Math.min(1, samples[Math.floor((at / 2) * ratio)]!))
    bytes.setInt16(at, sample * (sample < 0 ? 32_768 : 32_767), true)
  }
  return new Uint8Array(bytes.buffer)
}

/** So often the level is looked at, in milliseconds. */
export const lookMs = 40
/** A look counts for no longer, however late it comes: one alone is no speech. */
const mostMs = 100
const beginsMs = 120
const endsMs = 560
const longestMs = 20_000
/** A recording in which nobody has spoken goes on for so long. */
const emptyMs = 8000

/**
 * Finds where the sentences in a recording begin and end, by the loudness. Call `begin` when the recording starts, and `next` with each new level. `next`
 * returns 'begins', 'send' at a sentence's end, or 'drop' when the recording has nothing to be heard.
 */
export function openCutter() {
  let noise = 0.008
  let loudMs = 0
  let quietMs = 0
  /** Since the sentence began, and since the recording did. */
  let spokenMs = 0
  let recordedMs = 0
  let isSpeaking = false
  /** True when Nivra itself has spoken in this recording. */
  let hasReply = false
  const threshold = () => Math.max(0.012, 3.2 * noise)

  return {
    /** How loud the level looks, from 0 to 1. */
    shown: (level: number) => Math.min(1, level / (3 * threshold())),
    /**
     * Takes the next level, `sinceMs` after the last one. "begins": a sentence has begun; "send": it has ended, and its recording is complete; "drop": nobody
     * spoke in this recording, or only Nivra. While Nivra itself speaks (`isSaying`), no sentence begins. What it has said is dropped as soon as it is silent.
     * Otherwise the next sentence would begin with that, and "Tata Salt, 3, added" would be billed once more.
     */
    next(level: number, isSaying: boolean, sinceMs = lookMs): 'begins' | 'send' | 'drop' | undefined {
      const passed = Math.max(lookMs, Math.min(sinceMs, mostMs))
      recordedMs += passed
      hasReply ||= isSaying
      const limit = threshold()
      if (isSpeaking) {
        spokenMs += passed
        quietMs = level < 0.75 * limit ? quietMs + passed : 0
        if (quietMs < endsMs && spokenMs <= longestMs) return
        this.begin()
        return 'send'
      }
      noise = 0.97 * noise + 0.03 * Math.min(level, 0.05)
      loudMs = level > limit && !isSaying ? loudMs + passed : 0
      if (loudMs >= beginsMs) {
        isSpeaking = true
        spokenMs = quietMs = 0
        return 'begins'
      }
      const isReply = hasReply && !isSaying
      if (!isReply && (loudMs > 0 || recordedMs <= emptyMs)) return
      this.begin()
      return 'drop'
    },
    /** Starts a new recording. */
    begin() {
      isSpeaking = hasReply = false
      loudMs = quietMs = spokenMs = recordedMs = 0
    },
  }
}
