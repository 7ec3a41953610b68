// The organisations of the practice companies, with their users, addresses and banks.
import type { Database } from '../../src/books/database.ts'
import { hashed } from '../../src/core/host/password.ts'
import type { Company } from '../companies.ts'
import { gstin } from '../gstin.ts'
import { practicePassword, users } from '../logins.ts'

/**
 * Creates the settings, the users and the organisation itself, with its bank accounts and a
 * godown. The company's code decides what differs: `seedUsers` adds two stock settings for one of
 * them, and `seedOrganisation` picks the address block. The password is hashed once when the
 * module loads, and the users share that hash.
 */
const password = hashed(practicePassword)

export async function seedUsers(db: Database, { code }: Company) {
  await db.insert('app_settings', { name: 'financial_statements_new_style_enabled', value: '1' })
  const cooked = { stock_check_enabled: '0', block_negative_stock_enabled: '1' } // nobody counts dishes
  // Other companies get no rows for these two settings.
  if (code === 'NIVRA3') for (const [name, value] of Object.entries(cooked)) await db.insert('app_settings', { name, value })
  // The user is spread after the password, so an entry with a password of its own would keep it.
  for (const user of users) await db.insert('user_mas', { password, ...user })
}

/**
 * Writes the organisation first, because banks and godown carry its id.
 */
export async function seedOrganisation(db: Database, { code, name }: Company) {
  const kind = { state_code: 29, org_gst_type: 'regular', ownership_type: '1', org_type: 2 }
  // Later spreads win: `org_type` is 2 unless the block has its own, as with 3 and 5 below. A code
  // that isn't in `owned` gets the `valley` block.
  const org_id = await db.insert('org_mas', { org_name: name, ...kind, ...(owned[code] ?? valley) })
  // The order of the accounts counts, as the wage seeds pay from bank 1, the first in the list on
  // an empty table.
  for (const bank of accounts) await db.insert('org_bank', { ...bank, org_id, org_account_name: name })
  await db.insert('godown_mas', { org_id, godown_name: 'Hebbal Godown', godown_city: 'Mysuru', godown_address: '22, KRS Road', godown_pin: '570016' })
}

/**
 * The PAN stands here twice, alone and inside the GST number; change both together, as in the
 * blocks below.
 */
const shree = {
  org_addr: '14, Devaraja Market Road',
  org_city: 'Mysuru',
  org_pin: '570001',
  org_phone: '9845012345',
  org_email: 'accounts@shreelakshmi.test',
  org_gst: gstin('29', 'ABCPL1234F'),
  org_pan: 'ABCPL1234F',
  comp_inv: 'SLT',
}
/**
 * The fallback block. It has no `org_type`, so the common 2 stays.
 */
const valley = {
  org_addr: '3, Residency Road',
  org_city: 'Bengaluru',
  org_pin: '560025',
  org_phone: '9845054321',
  org_email: 'office@greenvalley.test',
  org_gst: gstin('29', 'AAGCG5678K'),
  org_pan: 'AAGCG5678K',
  comp_inv: 'GVS',
}

const gokula = {
  org_type: 3,
  org_addr: '8, Chamundi Hill Road',
  org_city: 'Mysuru',
  org_pin: '570010',
  org_phone: '9845067890',
  org_email: 'desk@gokula.test',
  org_gst: gstin('29', 'AAKCS2468P'),
  org_pan: 'AAKCS2468P',
  comp_inv: 'SGR',
}
const vidya = {
  org_type: 5,
  org_addr: '17, Temple Road, Jayalakshmipuram',
  org_city: 'Mysuru',
  org_pin: '570012',
  org_phone: '9845034567',
  org_email: 'office@vidyabharati.test',
  org_gst: gstin('29', 'AABTV3579D'),
  org_pan: 'AABTV3579D',
  comp_inv: 'VBS',
}
/**
 * Typed as a plain lookup by code, where a missing code is normal and leads to the fallback.
 */
const owned: Record<string, object> = { NIVRA1: shree, NIVRA3: gokula, NIVRA4: vidya }

/** Account types: 1 overdraft, 2 savings, 3 current. */
const accounts = [
  {
    org_bank_name: 'State Bank of India',
    org_acc_no: '38211045602',
    org_bank_branch_name: 'Mysuru Main',
    org_bank_ifsc: 'SBIN0000912',
    org_acc_type: 3,
    bank_active: 1,
  },
  {
    org_bank_name: 'Canara Bank',
    org_acc_no: '1146201012345',
    org_bank_branch_name: 'Devaraja Mohalla',
    org_bank_ifsc: 'CNRB0001146',
    org_acc_type: 3,
    upi_id_bank: 'nivra@cnrb',
  },
  { org_bank_name: 'HDFC Bank', org_acc_no: '50200061234567', org_bank_branch_name: 'Vijayanagar', org_bank_ifsc: 'HDFC0001052', org_acc_type: 1 },
]
