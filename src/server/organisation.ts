// The company itself: its record, banks, godowns, financial years, and the password that guards edits and deletions.
import { randomInt } from 'node:crypto'
import type { Database } from '../books/database.ts'
import { begunYears } from '../books/owners.ts'
import { isCompany } from '../books/statements.ts'
import { lockOn, type Year } from '../books/years.ts'
import { hashed, isPassword } from '../core/host/password.ts'
import { managers } from '../organisation/rules/lists.ts'
import { financialYear, startYear, today, yearLabel } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, isText, type Request, refuse, type Subsystem } from './answers.ts'
import { enterOnlyAccount } from './bank-money.ts'
import { collection } from './collection.ts'
import { wrongOtp } from './core.ts'
import { columns, hasDocuments, useOf } from './tables.ts'

/**
 * `addOrganisation_desk` and `updateOrganisation_desk` have a parameter of the same name, which
 * hides this collection inside them. They change accounts through `keepBanks`.
 */
const banks = collection('org_bank', 'org_acc_no')
const godowns = collection('godown_mas', 'godown_name')

/**
 * Changes the given bank accounts, adds those without an id, and deletes the dropped ones. The company's first account also gets the entries from before it was
 * there.
 */
async function keepBanks(db: Database, org_id: number, given: Request[] = [], dropped: number[] = []) {
  for (const id of dropped) await banks.remove(db, id)
  // Only a new account is given `org_id` here; an existing one keeps its organisation unless the
  // request itself carries another.
  for (const { id, ...bank } of given) await (id ? banks.update(db, id, bank) : banks.add(db, { ...bank, org_id }))
  // Comes last, so that it meets the accounts as they stand after all removals, changes and
  // additions.
  await enterOnlyAccount(db)
}

/**
 * Turns an uploaded image into a data URL, which is stored as text in the organisation's own row.
 * Without a file the result is undefined.
 */
const picture = (file: { type: string; bytes: Uint8Array } | undefined) => file && `data:${file.type};base64,${Buffer.from(file.bytes).toString('base64')}`

/**
 * The newest year comes first. `activeYear` takes the first active one in this order, or null when
 * there is none.
 */
const years = (db: Database) => db.query<Year>('SELECT id, fy, from_dt, to_dt, active FROM fy_mas WHERE del_flag = 0 ORDER BY from_dt DESC')
const activeYear = async (db: Database) => (await years(db)).find(({ active }) => active) ?? null
/** "2026-27" */
const label = (start: number) => `${start}-${yearLabel(start).slice(-2)}`
/**
 * For 2026 this stores "2026-27" with the first and last day of that year. It doesn't look for an
 * existing year; `addFy_desk` does that before it calls this.
 */
const addYear = (db: Database, start: number, active: boolean) => {
  const { from, to } = financialYear(start)
  return db.insert('fy_mas', { fy: label(start), from_dt: from, to_dt: to, active })
}
/**
 * Clearing comes before setting, which leaves one active year. The other way round, the first
 * statement would switch off the new year too.
 */
async function activate(db: Database, id: number) {
  await db.update('fy_mas', { active: 1 }, { active: 0 })
  await db.update('fy_mas', { id }, { active: 1 })
}

/**
 * Makes a change to the organisation. It is refused when it would turn the earnings of closed years from the owners' capital into reserves of a private limited
 * company, or back. Only the first year can put that right.
 */
async function keepingEarnings(db: Database, change: () => Promise<unknown>) {
  const [org] = await db.query<{ ownership_type: string }>('SELECT ownership_type FROM org_mas WHERE del_flag = 0 ORDER BY id')
  // The state before has to be read here, since the change overwrites it. `isCompany` looks at
  // what is stored, so the new state can be judged only once the change has run.
  const before = await isCompany(db)
  await change()
  // Most edits end here: a new address leaves the kind of ownership as it was. Where no ownership
  // was stored before, setting it for the first time is accepted as well.
  if (!org?.ownership_type || (await isCompany(db)) === before) return
  // Without a begun year, or without a lock on the first day of the first one, there are no closed
  // earnings to protect and the change stands. Otherwise it throws, so the caller doesn't go on to
  // its next steps.
  const [first] = await begunYears(db)
  if (!first || !(await lockOn(db, first.from_dt))) return
  const advice = `If it was wrong from the beginning, make FY ${first.fy} active and change it there. A business that has changed since begins new books.`
  throw new Refusal(`The ownership stays: closed years show what they earned as ${before ? 'reserves' : "the owners' capital"}. ${advice}`)
}

export const organisation: Subsystem = {
  tables: {
    org_mas: columns({
      whole: 'state_code inv_no_prefix_off inv_start_from b2c_series_on hide_org_print org_type otp_wrong',
      text: `org_name org_addr org_city org_pin org_phone org_email org_gst org_gst_type org_pan org_logo org_signature comp_inv inv_start_pattern b2c_start_pattern
        sr_start_pattern pr_start_pattern rc_start_pattern dc_start_pattern pi_start_pattern fpi_start_pattern ownership_type edit_password edit_otp`,
    }),
    org_bank: columns({
      whole: 'org_id org_acc_type bank_active',
      text: 'org_account_name org_bank_name org_acc_no org_bank_branch_name org_bank_ifsc qr_code upi_id_bank',
    }),
    godown_mas: columns({ whole: 'org_id', text: 'godown_name godown_phone godown_city godown_address godown_pin' }),
    fy_mas: columns({ whole: 'active', text: 'fy from_dt to_dt' }),
  },

  first: {
    // Gives new books three years, with the current one active. If that begins in 2026, they are
    // 2024-25, 2025-26 and 2026-27. The two earlier ones leave room for older entries.
    async fy_mas(db) {
      const now = startYear(today(new Date()))
      for (const start of [now - 2, now - 1, now]) await addYear(db, start, start === now)
    },
  },

  answers: {
    getOrganisation_desk: async (_request, { db }) => done(withoutPasswords((await db.query('SELECT * FROM org_mas WHERE del_flag = 0 LIMIT 1'))[0])),
    getOrgName_desk: async (_request, { db }) => done((await db.query('SELECT org_name FROM org_mas WHERE del_flag = 0 LIMIT 1'))[0]),
    getOrganisations_desk: async (_request, { db }) => done((await db.query('SELECT * FROM org_mas WHERE del_flag = 0')).map(withoutPasswords)),
    // An unknown or deleted organisation is no refusal here: `org` is null, while `banks` is still
    // a list.
    async getOrganisationById_desk({ id }, { db }) {
      const [org] = await db.query('SELECT * FROM org_mas WHERE id = ? AND del_flag = 0', id)
      return done({ org: org ? withoutPasswords(org) : null, banks: await db.query('SELECT * FROM org_bank WHERE org_id = ? AND del_flag = 0', id) })
    },
    async addOrganisation_desk({ banks, org_logo, org_signature, ...org }, { db }) {
      // The order of the keys matters. `state_code` stands before the spread, so a sent value
      // replaces it. The keys after the spread replace what the form sent: a blank type becomes 0,
      // a blank ownership becomes '1', and the uploaded files become text.
      const org_id = await db.insert('org_mas', {
        state_code: 29,
        ...withoutPasswords(org),
        // A form sends '' where nothing was chosen.
        org_type: Number(org.org_type) || 0,
        ownership_type: org.ownership_type || '1',
        org_logo: picture(org_logo),
        org_signature: picture(org_signature),
      })
      // This form sends its accounts as JSON text, whereas `updateOrganisation_desk` gets a list.
      // A missing or empty field counts as no accounts.
      await keepBanks(db, org_id, JSON.parse(banks || '[]'))
      return done(undefined, { org_id })
    },
    async updateOrganisation_desk({ data: { org_id, banks, deletedBankIds, ...org } }, { db }) {
      // The refusal inside is thrown because `keepingEarnings` ignores what the change returns; a
      // returned refusal would be lost. The accounts are touched only after the organisation's own
      // change was accepted.
      await keepingEarnings(db, async () => {
        if (!(await db.update('org_mas', { id: org_id, del_flag: 0 }, withoutPasswords(org)!))) throw new Refusal('This organisation no longer exists')
      })
      await keepBanks(db, org_id, banks ?? [], deletedBankIds)
      return done()
    },
    async deleteOrg_desk({ id }, { db }) {
      // Two rows are enough to tell whether this is the first organisation and whether another
      // would take its place. Any later organisation skips both checks.
      const [first, second] = await db.query<{ id: number }>('SELECT id FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 2')
      if (first?.id === id) {
        if (await hasDocuments(db)) return refuse('Your documents carry its name and GSTIN, so it stays. You can edit it.')
        if (!second) return refuse('A company needs an organisation. Edit this one, or add another one first.')
      }
      // Accounts and godowns go before their organisation, so none is left behind that points to a
      // deleted one.
      for (const part of [banks, godowns]) for (const { id: own, org_id } of await part.list(db)) if (org_id === id) await part.remove(db, own)
      // Deleting can change the ownership too: when the first organisation goes, the next one
      // moves up, and it may be of the other kind.
      await keepingEarnings(db, () => db.update('org_mas', { id }, { del_flag: 1 }))
      return done()
    },
    async deleteOrgBank_desk({ bank_id }, { db }) {
      // The use is checked before the deletion, and the text names where the account occurs.
      // `used` lets a page tell this refusal from the one below.
      const what = await useOf(db, 'org_bank', bank_id)
      if (what) return refuse(`This bank account is used in ${what} and can't be deleted`, 400, { used: true })
      if (!(await banks.find(db, bank_id))) return refuse('This bank account no longer exists')
      await banks.remove(db, bank_id)
      return done()
    },
    getOrgBanksnew_desk: async (_request, { db }) =>
      done(await db.query('SELECT id, org_bank_name, org_acc_no, bank_active FROM org_bank WHERE del_flag = 0 ORDER BY id')),

    getGodowns_desk: async ({ org_id }, { db }) =>
      done(await db.query('SELECT * FROM godown_mas WHERE org_id = ? AND del_flag = 0 ORDER BY godown_name', org_id)),
    async getStockLocations_desk(_request, { db }) {
      const [org] = await db.query('SELECT org_name AS name FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1')
      const others = await db.query("SELECT id AS loc_id, godown_name AS name, 'godown' AS loc_type FROM godown_mas WHERE del_flag = 0 ORDER BY godown_name")
      // The organisation itself is a stock location with the id 0, ahead of the godowns, and
      // `loc_type` tells the two sorts apart. Its name is blank when there is no organisation.
      return done([{ loc_id: 0, name: org?.name ?? '', loc_type: 'org' }, ...others])
    },
    addGodown_desk: async (godown, { db }) => done(undefined, { godown_id: await godowns.add(db, godown) }),
    async updateGodown_desk({ data: { id, ...godown } }, { db }) {
      await godowns.update(db, id, godown)
      return done()
    },
    async deleteGodown_desk({ id }, { db }) {
      await godowns.remove(db, id)
      return done()
    },
    getUsersForGodownMap_desk: async (_request, { db }) =>
      done(await db.query('SELECT id, f_name, l_name, username, user_type, godown_id FROM user_mas WHERE del_flag = 0 ORDER BY f_name')),
    async mapUserGodown_desk({ target_user_id, godown_id }, { db }) {
      // An empty `godown_id` passes this check and is stored as it is, which takes the user off
      // his godown.
      if (godown_id && !(await godowns.find(db, godown_id))) return refuse('This godown no longer exists')
      await db.update('user_mas', { id: target_user_id }, { godown_id })
      return done()
    },

    getActiveFy_desk: async (_request, { db }) => done(await activeYear(db)),
    getActiveFYdate: async (_request, { db }) => done(await activeYear(db)),
    // Answers with a list, where the two answers above give a single year or null.
    getActiveFY_desk: async (_request, { db }) => done((await years(db)).filter(({ active }) => active)),
    getFinancialYears_desk: async (_request, { db }) => done(await years(db)),
    getFyMaster_desk: async (_request, { db, user }) =>
      done({ years: await years(db), can_manage: managers.includes(user.user_type), current_start_year: startYear(today(new Date())) }),
    async addFy_desk({ start_year, make_active }, { db }) {
      const start = start_year
      // Accepts four digits without a leading zero, as a number or as text. This keeps anything
      // else out of the date calculations below.
      if (!/^[1-9]\d{3}$/.test(String(start))) return refuse('Choose the year in which it begins')
      if (start > startYear(today(new Date()))) return refuse('A financial year can be added once it has begun')
      if ((await years(db)).some(({ from_dt }) => Number(from_dt.slice(0, 4)) === start)) return refuse(`Financial year ${label(start)} already exists`)
      // The year is added as inactive, and `activate` then switches it on. Adding it as active
      // right away would leave the previous year active beside it.
      const id = await addYear(db, start, false)
      if (make_active) await activate(db, id)
      return done({ years: await years(db), id, fy: label(start) })
    },
    async setActiveFy_desk({ id }, { db }) {
      // The year is looked up among the undeleted ones first. `activate` clears the active year
      // before it sets another, so an unknown id would leave the company with none.
      const year = (await years(db)).find(year => year.id === id)
      if (!year) return refuse('This financial year no longer exists')
      if (year.from_dt > today(new Date())) return refuse(`Financial year ${year.fy} has not started yet`)
      await activate(db, year.id)
      return done({ years: await years(db) })
    },

    // Only yes or no leaves the server, not the stored hash.
    getEditDeletePasswordStatus_desk: async (_request, { db }) => done(undefined, { isSet: Boolean(await guard(db)) }),
    async verifyEditDeletePassword_desk({ password }, { db }) {
      // `notSet` separates the two refusals: true means that there is no password to check
      // against, false that the given one is wrong.
      const stored = await guard(db)
      if (!stored) return refuse('No password set', 400, { notSet: true })
      return isPassword(password, stored) ? done(undefined, { notSet: false }) : refuse('Incorrect password', 400, { notSet: false })
    },
    async sendEditDeletePasswordOtp_desk(_request, { db, send }) {
      const org = await mailed(db)
      if (!org?.org_email) return refuse('Enter the e-mail address of the organisation first')
      // The upper limit is exclusive, so the result lies between 100000 and 999999 and has six
      // digits without padding.
      const edit_otp = String(randomInt(100000, 1000000))
      // A new code replaces the one before it, and the count of wrong attempts starts again at 0.
      // Both are stored before the mail goes out, so the code works by the time it is read.
      await db.update('org_mas', { id: org.id }, { edit_otp, otp_wrong: 0 })
      send({ to: org.org_email, subject: 'Your one-time password for the Edit & Delete password', text: edit_otp })
      return { ...done(), message: `OTP sent to ${org.org_email}` }
    },
    async setEditDeletePassword_desk({ otp, newPassword }, { db }) {
      // The length is checked before the code, so a password that is too short neither uses up the
      // code nor counts as a wrong attempt.
      if ((newPassword ?? '').length < 4) return refuse('Password must be at least 4 characters')
      // One statement finds the organisation by its code, stores the hash and clears the code, so
      // a code works once. `isText` keeps a missing code out of the condition, where null stands
      // for no code.
      const set = isText(otp) && (await db.update('org_mas', { edit_otp: otp, del_flag: 0 }, { edit_password: hashed(newPassword), edit_otp: null }))
      return set ? { ...done(), message: 'Password saved' } : wrongOtp(db, 'org_mas', (await mailed(db))?.id)
    },
  },
}

/** The organisation that gets the one-time password by mail. */
const mailed = async (db: Database) =>
  (await db.query<{ id: number; org_email: string }>('SELECT id, org_email FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0]
/**
 * Finds a password in whichever undeleted organisation has one. In SQL, a comparison of null with
 * '' isn't true, so organisations that never had a password are skipped just like those with a
 * blank one.
 */
const guard = async (db: Database) =>
  (await db.query<{ edit_password: string | null }>("SELECT edit_password FROM org_mas WHERE del_flag = 0 AND edit_password <> '' LIMIT 1"))[0]?.edit_password

/** Returns an organisation without its passwords. Use this for records that leave the server, and for records that were sent to it. */
export function withoutPasswords(org: Request | undefined) {
  // A query without a result hands undefined on to here, and it passes through unchanged.
  if (!org) return
  // The count of wrong attempts is taken out as well, so a sent record can't reset it.
  const { edit_password, edit_otp, otp_wrong, ...rest } = org
  return rest
}
