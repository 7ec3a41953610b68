// The company's own record.
import { done, type Subsystem } from './answers.ts'

const addresses: Record<string, object> = {
  NIVRA1: { org_addr: '14, Devaraja Market Road', org_city: 'Mysuru', org_pin: '570001', org_phone: '9845012345', org_gst: '29ABCPL1234F1Z5', comp_inv: 'SLT' },
  NIVRA2: { org_addr: '3, Residency Road', org_city: 'Bengaluru', org_pin: '560025', org_phone: '9845054321', org_gst: '29AAGCG5678K1ZQ', comp_inv: 'GVS' },
}

export const organisation: Subsystem = {
  tables: {
    org_mas: `org_name, org_addr, org_city, org_pin, state_code DEFAULT 29, org_phone, org_email, org_gst, org_gst_type DEFAULT 'regular', org_pan, org_logo,
      org_signature, comp_inv, inv_no_prefix_off DEFAULT 0, inv_start_from DEFAULT 0, inv_start_pattern, b2c_series_on DEFAULT 0, b2c_start_pattern,
      hide_org_print DEFAULT 0, sr_start_pattern, pr_start_pattern, rc_start_pattern, dc_start_pattern, pi_start_pattern, fpi_start_pattern,
      ownership_type, org_type`,
  },

  async seed(db, { code, name }) {
    await db.insert('org_mas', { org_name: name, ownership_type: '1', org_type: 2, ...addresses[code] })
  },

  answers: {
    getOrganisation_desk: async (_request, { db }) => done((await db.query('SELECT * FROM org_mas WHERE del_flag = 0 LIMIT 1'))[0]),
    getOrgName_desk: async (_request, { db }) => done((await db.query('SELECT org_name FROM org_mas WHERE del_flag = 0 LIMIT 1'))[0]),
  },
}
