// Takes apart the message by which a portal refuses. It is one line: the reason, notes with codes and the server's hints, separated by " • ".

export interface Refused {
  /** Why, in the portal's words. */
  leads: string[]
  issues: { code: string; text: string }[]
  hints: Hint[]
}
export interface Hint {
  heading: string
  body: string
  /** Products whose HSN code is wrong. */
  products?: { name: string; hsn: string }[]
  icon: 'bi-upc-scan' | 'bi-signpost' | 'bi-pencil'
}

const hsnList = /^Check product HSN codes\s+—\s+/

function hintOf(piece: string): Hint | undefined {
  const list = hsnList.exec(piece)
  if (list) {
    const body = piece.slice(list[0].length)
    const products = body.split(',').flatMap(entry => {
      const [, name, hsn] = /^(.+):\s*HSN\s*(.*)$/.exec(entry.trim()) ?? []
      return name ? { name: name.trim(), hsn: hsn!.trim() || '—' } : []
    })
    return { heading: 'Correct the HSN code in Product master', body, ...(products.length > 0 && { products }), icon: 'bi-upc-scan' }
  }
  const dash = piece.indexOf(' — ')
  if (dash < 0) return
  const body = piece.slice(dash + 3).trim()
  return { heading: piece.slice(0, dash), body: body.charAt(0).toUpperCase() + body.slice(1), icon: /distance/i.test(piece) ? 'bi-signpost' : 'bi-pencil' }
}

/**
 * Splits a tax portal's refusal into its reasons (`leads`), notes with codes (`issues`), and `hints` on what to correct. Without a reason, the first note
 * becomes the reason. An empty message gets a general reason.
 */
export function refusalParts(message = ''): Refused {
  const refused: Refused = { leads: [], issues: [], hints: [] }
  const pieces = message.split(/\s+•(?=\s)/).map(piece => piece.trim())
  for (const piece of pieces.filter(Boolean)) {
    const [, text, code] = /^(.*\S)\s*\((\d{2,4})\)$/s.exec(piece) ?? []
    const hint = text ? undefined : hintOf(piece)
    if (text) refused.issues.push({ text, code: code! })
    else if (hint) refused.hints.push(hint)
    else refused.leads.push(piece)
  }
  const { leads, issues, hints } = refused
  if (leads.length === 0 && issues.length > 0) leads.push(issues.shift()!.text)
  else if (leads.length === 0 && hints.length === 0) leads.push('Something went wrong. Please try again.')
  return refused
}
