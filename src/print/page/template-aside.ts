/** A button beside a menu entry that prints: it changes the company's template. */
export const templateAside = {
  icon: 'bi-info-circle',
  title: 'Invoice template — click to view / change',
  act: async () => (await import('./template-picker.ts')).chooseInvoiceTemplate(),
}
