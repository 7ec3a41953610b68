// Makes files while the user still looks at a greeting, so that Download and Share find them ready. One such job runs at a time, and ends when another greeting
// is looked at. A file that the user waits for is always finished.

export interface Progress {
  title: string
  about: string
  percent: number
}
export type Report = (progress: Partial<Progress>) => void

export interface Wanted<File> {
  /** The same for the same file: all that it is made of. */
  key: string
  /** Nothing when it was given up. */
  make(report: Report, givenUp: AbortSignal): Promise<File | undefined>
}
interface Job<File> {
  key: string
  isSilent: boolean
  progress: Progress
  ended: AbortController
  file: Promise<File | undefined>
}

const REST_MS = 1000

/**
 * Returns functions that make files. `makeNow` returns a file, or undefined when it was given up. `makeAhead` begins a file in the background, and gives up the
 * one before. `show` gets the progress while the user waits, and nothing at the end. `inBackground` gets true when a background file begins, and false when it
 * ends.
 */
export function fileMaker<File>(show: (progress?: Progress) => void, inBackground: (on: boolean) => void = () => {}) {
  let last: { key: string; file: File } | undefined
  let job: Job<File> | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function begin({ key, make }: Wanted<File>, isSilent: boolean) {
    const own: Job<File> = { key, isSilent, progress: { title: '', about: '', percent: 0 }, ended: new AbortController(), file: Promise.resolve(undefined) }
    job = own
    if (isSilent) inBackground(true)
    const report: Report = progress => {
      Object.assign(own.progress, progress)
      if (job === own && !own.isSilent) show(own.progress)
    }
    own.file = make(report, own.ended.signal)
      .then(file => {
        if (file === undefined || own.ended.signal.aborted) return
        last = { key, file }
        return file
      })
      .finally(() => {
        if (job !== own) return
        job = undefined
        inBackground(false)
        show()
      })
    return own.file
  }
  function giveUp() {
    clearTimeout(timer)
    if (!job?.isSilent) return
    job.ended.abort()
    job = undefined
    inBackground(false)
  }

  return {
    /** Returns the file for a user who waits, and makes it unless it is ready. Undefined when it was given up. */
    async makeNow(wanted: Wanted<File>) {
      clearTimeout(timer)
      if (last?.key === wanted.key) return last.file
      if (job?.key !== wanted.key) {
        giveUp()
        return begin(wanted, false)
      }
      job.isSilent = false
      inBackground(false)
      show(job.progress)
      return job.file
    },
    /** Begins the file in the background, once the user has looked at the greeting for a second. `wanted` is undefined when no greeting is on show. */
    makeAhead(wanted: Wanted<File> | undefined) {
      clearTimeout(timer)
      if (wanted && job?.key === wanted.key) return
      giveUp()
      if (!wanted || last?.key === wanted.key) return
      timer = setTimeout(() => !job && begin(wanted, true).catch(() => {}), REST_MS) // who asks for it tries again, and hears why
    },
    /** Forgets the file that is ready: it can't be used any more. */
    forgetMade: () => void (last = undefined),
    /** Stops all work, and forgets the finished file. */
    end() {
      clearTimeout(timer)
      job?.ended.abort()
      job = last = undefined
    },
  }
}
