// Follows a box for a day or a month. While somebody types, the box holds other days for a moment: these are ignored.

/** Calls `tell` when the user has chosen another day or month in a box. A half-typed or emptied box is ignored. */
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
  // The browser's own list of months only reports that the value has changed, so a pause shows that the user has finished.
  if (box.type === 'month')
    box.addEventListener('change', () => {
      clearTimeout(waiting)
      waiting = setTimeout(set, 900)
    })
}
