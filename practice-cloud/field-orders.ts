// Orders that are taken at a customer's shop, and shops that are met on the way.
import { refuse, type Subsystem } from './answers.ts'

const later = () => refuse('This can’t be done on the road yet')

export const fieldOrders: Subsystem = {
  tables: {},
  async seed() {},
  answers: { beatProducts_desk: later, beatOrderSave_desk: later, beatOrderCancel_desk: later, beatCustomerAdd_desk: later },
}
