// Measures a key in an amount box above a table of 5,000 rows with boxes.
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

export const longSheet = ({ page, origin, presses }: Trial): Row => ({
  what: 'A key in an amount box above 5,000 rows',
  async go() {
    if (!page.url().endsWith('/amounts')) {
      await page.goto(`${origin}/amounts`)
      await page.evaluate(fill)
    }
    return presses('7')
  },
  limit: 16,
})

/** Runs in the page: draws the table, and puts the cursor into the amount box. */
function fill() {
  const row = (_: unknown, i: number) =>
    `<tr><td>2026-11-10</td><td>Sri Venkateshwara Provisions</td><td>${i * 137.5}</td><td><input type="number" value="${i}"></td></tr>`
  document.querySelector('#around')!.innerHTML = `<table class="table">${Array.from({ length: 5000 }, row).join('')}</table>`
  const box = document.querySelector<HTMLInputElement>('#qty')!
  box.value = '1234' // each further digit moves the commas
  box.focus()
}
