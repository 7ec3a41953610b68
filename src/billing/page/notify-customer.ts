// Opens a WhatsApp chat with a message about the finished bill, which the user can send.
import { settingsOf } from '../../core/rules/settings.ts'
import { phoneOf } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { plainFromRich } from '../../toolkit/page/rich-text.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Due } from '../../trade/page/payment-popup.ts'

const usual = 'Hello {name},\nYour invoice {inv_no} is ready.\nAmount: ₹{amount}\nThank you 🙏'

/**
 * Opens WhatsApp with a message to the customer that the bill is ready. The user sends it there. Does nothing without a phone number, or when the company
 * doesn't want such messages. `owes` reads what the customer owes after this bill.
 */
export async function notifyCustomer({ party, number, total }: Due, owes = () => ask('getCustomerPendingAmount', party.id)) {
  const phone = phoneOf(party)
  if (!phone) return
  const { send_whatsapp, whatsapp_rtf } = settingsOf(await ask('getSettings'))
  if (!send_whatsapp) return
  const { success, final_credit } = await owes() // where it can't be read, the message leaves it out instead of saying 0
  const names: Record<string, string> = { name: party.cus_name, inv_no: number, amount: money(total) }
  const greeting = (whatsapp_rtf ? plainFromRich(whatsapp_rtf) : usual).replace(/\{(name|inv_no|amount)\}/g, (_, name: string) => names[name]!)
  const text = `
${greeting}

Customer : ${party.cus_name}
Invoice No : ${number}
Amount : ₹${money(total)}
${success ? `Pending: ₹${money(final_credit)}\n` : ''}`
  const called = phone.replace(/\D/g, '').slice(-10) // imported lists have "+91 98450 22222"
  window.open(`https://wa.me/91${called}?text=${encodeURIComponent(text)}`)
}
