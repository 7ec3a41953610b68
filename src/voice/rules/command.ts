// The commands that a sentence becomes, whoever understood it. The service writes them in a short form, which has only what was said.
import { listIn } from '../../toolkit/rules/operations.ts'

export const actions = [
  'select_customer',
  'walkin_customer',
  'new_customer',
  'edit_customer',
  'add_item',
  'set_qty',
  'set_price',
  'set_mrp',
  'set_free_qty',
  'set_discount',
  'remove_item',
  'clear_items',
  'set_serial',
  'new_product',
  'edit_product',
  'fill_form',
  'save_form',
  'close_form',
  'generate_invoice',
  'payment',
  'save_bill',
  'print_bill',
  'share_bill',
  'generate_proforma',
  'generate_dc',
  'save_eway',
  'page_action',
  'press_key',
  'set_date',
  'set_note',
  'edit_serial',
  'pos_draft',
  'pos_held',
  'set_bill_discount',
  'set_walkin',
  'form_step',
  'chat',
  'choose',
  'yes',
  'no',
  'undo',
  'pause',
  'stop',
  'help',
  'read_total',
  'unknown',
] as const
export type Action = (typeof actions)[number]

const wholeKeys = ['row', 'choice'] as const
const yesNoKeys = ['all_rows', 'per_unit'] as const
const numberKeys = ['qty', 'price', 'mrp', 'free_qty', 'discount_percent', 'discount_amount', 'amount', 'gst_rate'] as const
const textKeys = [
  'serial',
  'payment_mode',
  'bank_name',
  'phone',
  'gstin',
  'email',
  'address',
  'city',
  'pincode',
  'hsn',
  /** The unit of `qty`; what is done on the page; 'rest', 'half' or 'whole' of a payment; or whether the kitchen gets a ticket. */
  'target',
  'key',
  'date',
  'text',
  'lang',
  'reply_en',
  'field',
] as const
const argKeys = [...wholeKeys, ...yesNoKeys, ...numberKeys, ...textKeys] as const

export type PayMode = 'cash' | 'bank' | 'credit'
export const payModes: readonly string[] = ['cash', 'bank', 'credit'] satisfies PayMode[]

type Said = Partial<Record<(typeof wholeKeys)[number] | (typeof numberKeys)[number], number>> &
  Partial<Record<(typeof yesNoKeys)[number], boolean>> &
  Partial<Record<Exclude<(typeof textKeys)[number], 'payment_mode'>, string>> & { payment_mode?: PayMode }

/** A command. What is missing wasn't said. */
export interface VoiceCommand extends Said {
  action: Action
  /** As it was spoken, not as the catalogue spells it. */
  name?: string
  /** Ids of the customers or products that may be meant, best first. */
  candidate_ids?: string[]
  /** The first of them is surely meant. */
  confident?: boolean
  /** The page itself has found the product by all that was said. */
  isSure?: true
  /** It may be something else: the user is asked before. */
  asks?: true
  /** So many more or less than there are. */
  change?: 'more' | 'less'
}

/** A command as the host answers it, with every field. Null: that wasn't said. */
export type WholeCommand = { [Key in Exclude<(typeof argKeys)[number], 'all_rows'>]: Said[Key] | null } & {
  action: Action
  name: string | null
  candidate_ids: string[]
  confident: boolean
  all_rows: boolean
}
/** Returns a command of the host without the fields that weren't said. */
export const onlySaid = (command: WholeCommand) => Object.fromEntries(Object.entries(command).filter(([, value]) => value !== null)) as unknown as VoiceCommand

// ---- the short form

const fixed = (properties: Record<string, object>) => ({
  type: 'object',
  properties,
  required: Object.keys(properties),
  additionalProperties: false,
})
const list = (items: object) => ({ type: 'array', items })
const text = { type: 'string' }

/** What the service must answer. */
export const resultSchema = fixed({
  commands: list(
    fixed({
      action: { type: 'string', enum: actions },
      name: { type: ['string', 'null'] },
      candidate_ids: list(text),
      confident: { type: 'boolean' },
      args: list(fixed({ k: { type: 'string', enum: argKeys }, v: text })),
    }),
  ),
})

const isOneOf = <Key extends string>(keys: readonly Key[], key: unknown): key is Key => keys.includes(key as Key)

/** "Rs. 1,500" is 1500. */
const numberIn = (said: string) => Number.parseFloat(said.replace(/[\p{L}\p{M}]\.|[^\d.-]/gu, ''))

function read(key: unknown, said: string) {
  if (isOneOf(numberKeys, key)) return numberIn(said)
  if (isOneOf(wholeKeys, key)) return Math.trunc(numberIn(said))
  if (isOneOf(yesNoKeys, key)) return /^(true|yes|1)$/i.test(said)
  if (key !== 'payment_mode') return isOneOf(textKeys, key) ? said : undefined
  return payModes.includes(said.toLowerCase()) ? said.toLowerCase() : undefined
}

interface Short {
  action: Action
  name?: unknown
  candidate_ids?: unknown
  confident?: unknown
  args?: unknown
}

function expand({ action, name, candidate_ids, confident, args }: Short): WholeCommand {
  const command: Record<string, unknown> = {
    action,
    name: (typeof name === 'string' && name.trim()) || null,
    candidate_ids: listIn(candidate_ids).map(String),
    confident: confident === true,
    ...Object.fromEntries(argKeys.map(key => [key, null])),
    all_rows: false,
  }
  for (const pair of listIn(args)) {
    const { k, v } = Object(pair) as { k?: unknown; v?: unknown }
    const said = String(v ?? '').trim()
    if (said === '' || said.toLowerCase() === 'null') continue
    const value = read(k, said)
    if (k === 'payment_mode' || (value !== undefined && !Number.isNaN(value))) command[k as string] = value ?? null
  }
  return command as unknown as WholeCommand
}

/** Returns the commands in the AI service's answer. Entries without a known action are left out. */
export const commandsIn = (answer: unknown): WholeCommand[] =>
  listIn((Object(answer) as { commands?: unknown }).commands)
    .filter((command): command is Short => isOneOf(actions, (Object(command) as Partial<Short>).action))
    .map(expand)
