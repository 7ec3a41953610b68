import { practiceCloud } from '../../practice-cloud/cloud.ts'

/** Returns a cloud with a company that has just registered itself: `openScreen('home', await registered())`. */
export async function registered() {
  const cloud = await practiceCloud()
  const ask = async (endpoint: string, fields: object) => (await fetch(cloud.base + endpoint, { method: 'POST', body: JSON.stringify(fields) })).json()
  const owner = { f_name: 'Meena', l_name: 'Pillai', mobile: '9845012345', email_id: 'meena@textiles.test', password: 'Monsoon 26' }
  const { reg_token } = await ask('selfRegSendOtp_desk', owner)
  const { secure_code } = await ask('selfRegVerify_desk', { reg_token, otp: cloud.outbox.at(-1)!.text })
  return { cloud, company: secure_code as string }
}
