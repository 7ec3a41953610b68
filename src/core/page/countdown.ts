// A one-time password can be sent again after a minute; until then the link says how long that is.

const RESEND_SECONDS = 60

/** Returns `start`, which disables the link for a minute and shows the seconds left in `timer`. `stop` enables the link at once. */
export function resendCountdown(link: HTMLButtonElement, timer: HTMLElement) {
  let ticking: ReturnType<typeof setInterval> | undefined
  function run(left: number) {
    clearInterval(ticking)
    const draw = () => {
      timer.textContent = left > 0 ? `(${left}s)` : ''
      link.disabled = left > 0
      if (left-- <= 0) clearInterval(ticking)
    }
    ticking = setInterval(draw, 1000)
    draw()
  }
  return { start: () => run(RESEND_SECONDS), stop: () => run(0) }
}
