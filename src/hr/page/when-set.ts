// A box for a day or a month that the view follows. While somebody types, it holds other days on the way: those count for nothing.

/** Tells the value once it is chosen: picked, or typed and left by Enter or by the cursor. */
export function whenSet(box: HTMLInputElement, tell: (value: string) => unknown) {
  let told = box.value
  let waiting: ReturnType<typeof setTimeout> | undefined
  const set = () => {
    clearTimeout(waiting)
    if (!box.isConnected || box.value === told || box.value === '' || !box.checkValidity()) return
    told = box.value
    void tell(told)
  }
  for (const event of ['daypicked', 'blur']) box.addEventListener(event, set)
  box.addEventListener('keydown', ({ key }) => key === 'Enter' && set())
  // The browser's own list of months says no more than that the value is another one.
  if (box.type === 'month')
    box.addEventListener('change', () => {
      clearTimeout(waiting)
      waiting = setTimeout(set, 900)
    })
}
