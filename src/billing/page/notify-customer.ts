// A word to the customer when the bill is done: a WhatsApp chat opens with it, for the user to send.
import { settingsOf } from '../../core/rules/settings.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { plainText } from '../../toolkit/page/rich-text.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Due } from '../../trade/page/payment-popup.ts'

const usual = 'Hello {name},\nYour invoice {inv_no} is ready.\nAmount: ₹{amount}\nThank you 🙏'

/** `owes` tells what is open with the party by then. */
export async function notifyCustomer({ party, number, total }: Due, owes = () => ask('getCustomerPendingAmount', party.id)) {
  if (!party.cus_phone) return
  const { send_whatsapp, whatsapp_rtf } = settingsOf(await ask('getSettings'))
  if (!send_whatsapp) return
  const { success, final_credit } = await owes() // unread it would be told as 0
  const names: Record<string, string> = { name: party.cus_name, inv_no: number, amount: money(total) }
  const greeting = (whatsapp_rtf ? plainText(whatsapp_rtf) : usual).replace(/\{(name|inv_no|amount)\}/g, (_, name: string) => names[name]!)
  const text = `
${greeting}

Customer : ${party.cus_name}
Invoice No : ${number}
Amount : ₹${money(total)}
${success ? `Pending: ₹${money(final_credit)}\n` : ''}`
  const phone = party.cus_phone.replace(/\D/g, '').slice(-10) // lists that were brought in have "+91 98450 22222"
  window.open(`https://wa.me/91${phone}?text=${encodeURIComponent(text)}`)
}
