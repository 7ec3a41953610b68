// Tidies the commands of a sentence, whoever understood it: only one way to save is left, and changes of a product that is just being added go into the command
// that adds it.
import type { Action, VoiceCommand } from './command.ts'
import { inLatin, isNamed, type Known } from './known.ts'
import { score } from './names.ts'

/** Also as other scripts have them: बिल, ಮೊತ್ತ. */
const ofWholeBill = /\b(?:bill?|total|overall|invoice|poora|pura|ellakku|motha|motta)\b/i
const saves: Action[] = ['print_bill', 'share_bill', 'save_eway']

/** The fields that a change of a line gives to a product that is being added. */
const folds: Partial<Record<Action, (keyof VoiceCommand)[]>> = {
  set_qty: ['qty', 'target', 'asks'],
  set_price: ['price'],
  set_mrp: ['mrp'],
  set_free_qty: ['free_qty'],
  set_discount: ['discount_percent', 'discount_amount', 'per_unit'],
  set_serial: ['serial'],
}

/**
 * Tidies the commands of a sentence. Only one way to save the bill is left. Changes of an added product, such as its price, go into the command that adds the
 * product. A discount on "the bill" becomes one on the whole bill.
 */
export function tidied(commands: readonly VoiceCommand[], said: string, { lines }: Pick<Known, 'lines'>): VoiceCommand[] {
  const has = (...actions: Action[]) => commands.some(({ action }) => actions.includes(action))
  const dropped = new Set<Action>()
  if (has(...saves)) for (const action of ['save_bill', 'generate_invoice'] as const) dropped.add(action)
  if (has('generate_proforma', 'generate_dc')) for (const action of ['save_bill', 'generate_invoice'] as const) dropped.add(action)
  if (has('pos_draft')) for (const action of ['save_bill', 'generate_invoice', 'generate_proforma'] as const) dropped.add(action)
  const oneSave = commands.find(({ action }) => saves.includes(action))
  const drafts = commands.filter(({ action }) => action === 'pos_draft')
  const oneDraft = drafts.find(({ target }) => target) ?? drafts[0]

  const lineAt = ({ row }: VoiceCommand) => (row === undefined ? undefined : lines[row - 1])
  const isOfBill = ofWholeBill.test(inLatin(said))
  const kept: VoiceCommand[] = []
  for (let command of commands) {
    const { action } = command
    if (dropped.has(action) || (saves.includes(action) && command !== oneSave) || (action === 'pos_draft' && command !== oneDraft)) continue
    const line = lineAt(command)
    if (action === 'set_discount' && isOfBill && !command.all_rows && !(line && isNamed(line, said))) {
      const { row, ...whole } = command
      command = { ...whole, action: 'set_bill_discount' }
    }
    const fields = folds[command.action]
    const added = kept.findLast(({ action }) => action === 'add_item')
    const isOfAdded = added && !command.all_rows && (!line || score(added.name ?? '', line) >= 0.75 || !isNamed(line, said, added.name))
    if (fields && isOfAdded) fold(added, command, fields)
    else kept.push({ ...command })
  }
  return kept
}

function fold(added: VoiceCommand, change: VoiceCommand, fields: (keyof VoiceCommand)[]) {
  if (change.discount_percent !== undefined) delete added.discount_amount
  if (change.discount_amount !== undefined) delete added.discount_percent
  for (const field of fields) if (change[field] !== undefined) Object.assign(added, { [field]: change[field] })
}
