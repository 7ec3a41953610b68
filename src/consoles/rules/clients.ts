// The companies that a console lists, and how a search finds them.

export interface Client {
  secure_code: string
  /** Empty until the company has entered its organisation. */
  org_name: string | null
  org_city: string | null
  org_phone: string | null
  /** True when the company keeps auditors out. */
  locked?: boolean
  /** True when the support team can reach the company's books now; `error` says why not. */
  available?: boolean
  error?: string | null
  self_registered?: boolean
}

const UNNAMED = '(Organisation not created yet)'
export const nameOf = ({ org_name }: Pick<Client, 'org_name'>) => org_name || UNNAMED
export const placeOf = ({ org_city, org_phone }: Client) => [org_city, org_phone].filter(Boolean).join(' · ') || '—'

/** Returns a company's initials: "Blue River Foods" → "BR". For a company without a name, returns "?". */
export function initials(name: string) {
  const words = /^\([^)]*\)$/.test(name) ? [] : name.replace(/[^A-Za-z0-9\s]/g, '').match(/\S+/g)
  return (
    (words ?? [])
      .slice(0, 2)
      .map(word => word[0]!.toUpperCase())
      .join('') || '?'
  )
}

/** The text in which a search looks for this company, in small letters. */
export const searchText = ({ org_name, org_city, secure_code }: Client) => [org_name, org_city, secure_code].join('\n').toLowerCase()
