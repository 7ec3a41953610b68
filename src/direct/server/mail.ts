// Sends mails by the company's mail server, or writes them as files into a folder where it has none.
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import { writeWhole } from '../../core/host/json-file.ts'
import type { Letter } from '../../server/answers.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { caldo, nivra } from './marks.ts'
import type { DatabaseSettings, MailSettings } from './settings.ts'

/** Sends a mail. Fails when it wasn't accepted. */
export type Post = (letter: Letter) => Promise<unknown>

/** Returns a function that sends mails through a mail server. `carrier`: more options for nodemailer, such as in tests. */
export function byMail({ from, host, port, user, password }: MailSettings, carrier = {}): Post {
  const secure = port === 465
  const auth = user ? { auth: { user, pass: password } } : {}
  const transport = createTransport({ host, port: port || 587, secure, requireTLS: !secure && Boolean(user), ...auth, ...carrier })
  return ({ to, subject, text, html, aside, pictures = [], files = [] }) =>
    transport.sendMail({
      from: { name: aside ? 'Accounts' : 'Nivra', address: from },
      to,
      subject,
      text,
      html,
      attachments: [
        ...pictures.map(({ name, type, bytes }) => ({ cid: name, filename: name, contentType: type, content: Buffer.from(bytes) })),
        ...files.map(({ name, type, bytes }) => ({ filename: name, contentType: type, content: Buffer.from(bytes) })),
      ],
    })
}

/** Returns a function that writes mails into `folder`, as pages for the browser. `say`: prints where each page is. */
export function inFolder(folder: string, say: (text: string) => void = console.log): Post {
  let count = 0
  return async ({ to, subject, text, html: page, pictures = [], files = [] }) => {
    const name = `${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}-${++count}`
    const shown = pictures.reduce(
      (page, { name, type, bytes }) => page.replaceAll(`cid:${name}`, `data:${type};base64,${Buffer.from(bytes).toString('base64')}`),
      page ?? html`<pre>${text}</pre>`.text,
    )
    const path = join(folder, `${name}.html`)
    writeWhole(path, html`<!doctype html><meta charset="utf-8"><title>${subject}</title><p>To: ${to}<br>Subject: ${subject}</p>`.text + shown)
    for (const file of files) writeWhole(join(folder, `${name}-${file.name.replace(/[/\\:]/g, '_')}`), file.bytes)
    say(`A letter to ${to} lies in ${path}`)
  }
}

/**
 * Returns two functions. `post`: sends a mail, or writes it into `folder` when `database.json` has no mail server. `lettersIn`: returns that folder, or null
 * when mails are sent.
 */
export function postFor({ mail, hasMail }: Pick<DatabaseSettings, 'mail' | 'hasMail'>, folder: string) {
  const keep = inFolder(folder)
  return {
    async post(letter: Letter) {
      const settings = await mail()
      return (settings ? byMail(settings) : keep)(letter)
    },
    lettersIn: async () => (hasMail() ? null : folder),
  }
}

const rule = html`<hr style="border:0;border-top:1px solid #ddd;margin:20px 0">`
const mark = (name: string, height: number) => html`<img src="cid:${name}" alt="" height="${height}">`
const frame = (inside: Markup) =>
  html`<div style="max-width:440px;margin:0 auto;padding:24px;font-family:Arial,sans-serif;font-size:14px;color:#222;text-align:center">${inside}</div>`.text

/** Returns the mail with a one-time password. `support`: the address for help, or empty. */
export const otpLetter = (to: string, otp: string, support: string): Letter => ({
  to,
  subject: 'Nivra Desktop Login OTP',
  text: `Your OTP for Nivra Desktop Login is ${otp}\nThis OTP is valid for one login session only.\nPlease do not share this code with anyone.`,
  html: frame(html`${mark('productlogo', 56)}<h1 style="margin:8px 0 0;font-size:22px">Nivra</h1><p style="margin:4px 0;color:#666">Books and counter, in one place</p>${rule}
<p>Your OTP for <b>Nivra Desktop Login</b> is</p><p style="font-size:32px;font-weight:700;letter-spacing:10px;margin:12px 0">${otp}</p>
<p>This OTP is valid for one login session only.</p><p>Please do not share this code with anyone.</p>${rule}
${mark('companylogo', 32)}<p style="margin:4px 0"><b>Caldo</b></p><p style="margin:4px 0;color:#666">Software for everyday business</p>
<p>If you did not request this OTP, please ignore this email.</p>${support && html`<p>For support contact: <b>${support}</b></p>`}`),
  pictures: [
    { name: 'productlogo', type: 'image/png', bytes: Buffer.from(nivra, 'base64') },
    { name: 'companylogo', type: 'image/png', bytes: Buffer.from(caldo, 'base64') },
  ],
})

/** Returns the mail about an expense for which no account was chosen. */
export function suspenseLetter(to: string, { exp_date, exp_amt, exp_descr }: Record<string, unknown>): Letter {
  const cell = (text: unknown) => html`<td style="border:1px solid #999;padding:6px">${text}</td>`
  const head = (text: string) => html`<th style="border:1px solid #999;padding:6px">${text}</th>`
  return {
    to,
    subject: 'Account suspense mapping',
    text: `Dear Admin,\n\nBelow expense is mapped to suspense account:\n${exp_date}  ${exp_amt}  ${exp_descr}\n\nThanks & Regards,\nAccounts Team`,
    html: html`<p>Dear Admin,</p><p>Below expense is mapped to <b>suspense account</b>:</p><table style="border-collapse:collapse"><tr>${['Date', 'Amount', 'Description'].map(head)}</tr>
<tr>${[exp_date, exp_amt, exp_descr].map(cell)}</tr></table><p>Thanks &amp; Regards,<br>Accounts Team</p>`.text,
    aside: true,
  }
}
