// What other folders add to the Product Master's screen.
import type { ListTool } from '../../toolkit/page/record-page.ts'
import type { Product } from '../operations.ts'

export interface ProductMaster {
  /** All that the company has, services too. */
  products(): readonly Product[]
  /** Nothing when they can't be read. */
  reload(): Promise<readonly Product[] | undefined>
  addTool(tool: ListTool): void
}

const addOns: ((master: ProductMaster) => unknown)[] = []

export const productMaster = {
  on: (add: (master: ProductMaster) => unknown) => void addOns.push(add),
  begins(master: ProductMaster) {
    for (const add of addOns) void add(master)
  },
}
