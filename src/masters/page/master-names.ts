// What the screens of parties and of products do alike, for the names by which add-ons of other makers call it.
import { enterValue, the } from '../../toolkit/page/dom.ts'

/** Returns the function that saves what is in the form with this id. */
export const saver = (form: string) => (event?: Event) => {
  event?.preventDefault()
  the<HTMLFormElement>(`#${form}`).requestSubmit()
}

/** Returns the function that searches one of the `lists`, named by the id of its table's body. */
export const searcher = (lists: readonly { body: string; search: string }[]) => (body: string, query: string) => {
  const list = lists.find(list => list.body === body)
  if (list) enterValue(the<HTMLInputElement>(`#${list.search}`), query)
}

/**
 * Returns functions that import a workbook. `upload` shows the rows of the one in a file box that has changed, `preview` shows them again, `confirm` takes them.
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
