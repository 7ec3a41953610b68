// Lets other folders add buttons to the Product Master's screen.
import type { ListTool } from '../../toolkit/page/record-tabs.ts'
import type { Product } from '../operations.ts'

export interface ProductMaster {
  /** All products of the company, with its services. */
  products(): readonly Product[]
  /** Reads the products again; undefined when that fails. */
  reload(): Promise<readonly Product[] | undefined>
  addTool(tool: ListTool): void
}

const addOns: ((master: ProductMaster) => unknown)[] = []

/** `on` adds work that runs when the screen opens; the screen itself calls `begins`. */
export const productMaster = {
  on: (add: (master: ProductMaster) => unknown) => void addOns.push(add),
  begins(master: ProductMaster) {
    for (const add of addOns) void add(master)
  },
}
