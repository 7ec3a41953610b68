import type { Page } from 'puppeteer-core'

/** Calls a function that the page publishes, and returns the file that the page then offers to save. */
export const savedFile = (page: Page, name: string, ...given: string[]) =>
  page.evaluate(
    async (name, given) => {
      const files: Blob[] = []
      const { createObjectURL } = URL
      URL.createObjectURL = blob => {
        files.push(blob as Blob)
        return createObjectURL(blob)
      }
      HTMLAnchorElement.prototype.click = () => {}
      await (window as unknown as Record<string, (...given: string[]) => Promise<void>>)[name]!(...given)
      return files[0]!.text()
    },
    name,
    given,
  )
