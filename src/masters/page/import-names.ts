/**
 * Returns the functions by which add-ons of other makers import a workbook on a master's screen. `upload` takes the `change` event of a file box, and shows the
 * rows of the chosen workbook. `preview` shows them again. `confirm` saves them.
 */
export function importNames(bringIn: (given?: File) => unknown) {
  let last: File | undefined
  return {
    upload({ target }: { target: { files?: ArrayLike<File> | null } }) {
      last = target.files?.[0]
      return last && bringIn(last)
    },
    preview: () => last && bringIn(last),
    confirm: () => document.querySelector<HTMLElement>('#excelPreviewModal.show #confirmImportBtn')?.click(),
  }
}
