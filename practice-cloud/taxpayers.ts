// The GST portal's register of taxpayers.
import { done, refuse, type Subsystem } from '../src/server/answers.ts'
import { gstin as isGstin } from '../src/toolkit/rules/fields.ts'
import { gstin } from './gstin.ts'
import { taxpayers } from './seed/masters.ts'

export const register: Subsystem = {
  tables: {},
  answers: {
    async gstSearchTaxpayer_desk({ gstin: asked }, { db }) {
      const number = String(asked ?? '')
      if (!isGstin.complete(number) || gstin(number.slice(0, 2), number.slice(2, 12), number[12]) !== number) return refuse('Invalid GSTIN')
      const found = taxpayers.find(taxpayer => taxpayer.gstin === number)
      if (!found) return refuse('No record found')
      const [state] = await db.query<{ st_name: string }>('SELECT st_name FROM state_mas WHERE st_code = ?', found.state_code)
      return done({ ...found, state_name: state?.st_name })
    },
  },
}
