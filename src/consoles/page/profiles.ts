// The texts in which the three consoles differ.
import type { ConsoleKind } from '../../toolkit/rules/consoles.ts'

export interface Profile {
  mode: ConsoleKind
  /** The window's title. */
  title: string
  /** Beside the sign-in: a label, a headline with a line below, and a list. */
  chip: string
  headline: string
  line: string
  points: string[]
  /** The title of the sign-in, and the line below. */
  login: string
  loginSays: string
  /** Texts of the registration. Missing where users can't make their own login. */
  register?: { title: string; says: string; fresh: string; email: string }
  /** The pale text in the empty box for the email. */
  example: string
  heading: string
  /** What this console calls its companies: "clients". */
  many: string
  /** Shows while the list is read. */
  finding: string
  /** Shows when there is no company. */
  none?: { title: string; hint: string }
  /** Begins the line that is shown when a search finds nothing. */
  noMatch: string
}

export const auditor: Profile = {
  mode: 'auditor',
  title: 'NIVRA Auditor Portal',
  chip: '📋 Auditor Portal',
  headline: 'One login for every client you audit.',
  line: 'Your clients add you as an Auditor with your email — they all appear here automatically.',
  points: ['All your clients in one list', 'Email OTP to sign in — then open any client in one click', 'Only what each client allows its auditor to see'],
  login: 'Auditor Login',
  loginSays: 'One login for all the clients you audit',
  register: {
    title: 'Auditor Registration',
    says: 'Create your auditor account',
    fresh: 'New auditor?',
    email: 'Email — the one your clients use for you',
  },
  example: 'name@auditfirm.in',
  heading: 'My Clients',
  many: 'clients',
  finding: 'Finding your clients…',
  none: {
    title: 'No clients yet.',
    hint: "You'll see a client here once it adds you as an Auditor user with this same email address. Ask your client to add you, then click ⟳ Refresh.",
  },
  noMatch: 'No client matches',
}

export const owner: Profile = {
  mode: 'owner',
  title: 'NIVRA Owner Login',
  chip: '👑 Owner Login',
  headline: 'One login for every company you own.',
  line: 'Each company adds you as an Owner with your email — they all appear here automatically.',
  points: [
    'Cash, bank and dues of every company at a glance',
    'Email OTP to sign in — then open any company in one click',
    'You decide what each user type sees',
  ],
  login: 'Owner Login',
  loginSays: 'One login for all your companies',
  register: { title: 'Owner Registration', says: 'Create your owner account', fresh: 'New owner?', email: 'Email — the one your companies use for you' },
  example: 'name@company.in',
  heading: 'My Companies',
  many: 'companies',
  finding: 'Finding your companies…',
  none: {
    title: 'No companies yet.',
    hint: "A company appears here once its user list has an Owner (user type 4) user with this same email address. Ask the company's admin to set it (Organisation Master → Users & Roles), then click ⟳ Refresh.",
  },
  noMatch: 'No company matches',
}

export const support: Profile = {
  mode: 'support',
  title: 'NIVRA Team Console',
  chip: '🛠 Team Console',
  headline: 'Every customer, one click away.',
  line: 'For the Nivra support team only.',
  points: ['All customers in one list', 'New companies and logins in two steps', 'One-time passwords that didn’t arrive'],
  login: 'Team Console',
  loginSays: 'Sign in with your team account',
  example: 'name@nivra.in',
  heading: 'Customers',
  many: 'clients',
  finding: 'Finding all clients…',
  noMatch: 'No client matches',
}
