// Stands in for Tally, which can't run here: imports a file as Tally does, first the ledgers and then the vouchers. Each voucher must balance, and its ledgers
// must be there.
const texts: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const plain = (text: string) => text.replace(/&(?:#(\d+)|(\w+));/g, (_, code, name) => (code ? String.fromCodePoint(Number(code)) : texts[name]!))
const all = (xml: string, name: string) => [...xml.matchAll(new RegExp(`<${name}(?: [^>]*)?>(.*?)</${name}>`, 'gs'))].map(([, inside]) => inside!)
const one = (xml: string, name: string) => plain(all(xml, name)[0] ?? '')

/** Imports a file and returns what it has brought: the balance of each ledger (debits above zero), its group, and how many vouchers and lines. */
export function importTally(xml: string) {
  if (/[^\t\n\x20-\x7e]/.test(xml)) throw new Error('The file holds more than ASCII')
  const balances = new Map<string, number>()
  const groups = new Map<string, string>()
  for (const ledger of all(xml, 'LEDGER')) {
    const name = one(ledger, 'NAME')
    if (balances.has(name.toLowerCase())) throw new Error(`There are two ledgers ${name}`)
    balances.set(name.toLowerCase(), 0)
    groups.set(name, one(ledger, 'PARENT'))
  }
  const vouchers = all(xml, 'VOUCHER')
  let lines = 0
  for (const voucher of vouchers) {
    const entries = all(voucher, 'LEDGERENTRIES.LIST').map(entry => ({ name: one(entry, 'LEDGERNAME'), paise: Math.round(Number(one(entry, 'AMOUNT')) * 100) }))
    if (entries.reduce((sum, { paise }) => sum + paise, 0) !== 0) throw new Error(`Voucher ${one(voucher, 'VOUCHERNUMBER')} doesn't balance`)
    for (const { name, paise } of entries) {
      const known = balances.get(name.toLowerCase())
      if (known === undefined) throw new Error(`There is no ledger ${name}`)
      balances.set(name.toLowerCase(), known - paise)
      lines++
    }
  }
  return {
    vouchers: vouchers.length,
    lines,
    groups,
    balances: Object.fromEntries([...groups.keys()].map(name => [name, balances.get(name.toLowerCase())! / 100])),
  }
}
