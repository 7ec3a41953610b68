import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { LoggedIn } from '../../core/host/session.ts'
import { statements } from '../../statements/operations.ts'
import { grossGauge, grossProfit } from '../../statements/rules/ratios.ts'
import { direct, type GrossProfit } from '../operations.ts'

/** Returns the host's operations for a company without a cloud, such as the login by user name and password, and a ratio that clouds don't tell. */
export const directWork = ({ cloud, session }: Host): WorkOf<typeof direct> & { getGrossProfitRatio: () => Promise<GrossProfit> } => ({
  databaseFault: cloud.fault,
  lettersIn: cloud.lettersIn,

  async login({ username, password }) {
    const reply = await cloud.commonApi('login', { username, password })
    if (reply.status !== 200) return { success: false, message: reply.message }
    const { secure_code, ...who } = reply.data as LoggedIn & { secure_code: string }
    session.setSecureCode(secure_code)
    session.login(who)
    return { success: true }
  },

  /** Clouds don't tell this ratio: it is worked out from the active year's trading account. */
  async getGrossProfitRatio() {
    if (!cloud.base) return cloud.must(direct.getGrossProfitRatio, undefined)
    const { fy_id, netSales } = await cloud.must(statements.getNetSales, undefined)
    const [stockData, rows] = await Promise.all([cloud.must(statements.getStockPLData, { fy_id }), cloud.must(statements.getTradingPL, { fy_id })])
    return { grossProfit: grossProfit({ stockData, rows }), netSales, ratio: grossGauge({ stockData, rows }, netSales).value }
  },
})
