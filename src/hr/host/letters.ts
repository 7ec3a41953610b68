// Issues a letter only once, for each one uses up a number.
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { hr, type LetterFor, type LetterMade } from '../operations.ts'

type Issue = LetterFor & { subject: string; body: string }
const content = ({ emp_id, cand_id, subject, body }: Omit<Issue, 'tpl_id'>) => JSON.stringify([emp_id, cand_id, subject?.trim() ?? '', body])

/**
 * Returns the function that issues a letter. Its answer has the letter's `id` and `letter_no`. After a lost answer, the next try doesn't issue a second letter.
 */
export const issueLetter = (unfinished: Unfinished) =>
  savedOnce<Issue, LetterMade>(
    unfinished,
    'letter',
    {
      word: 'letter',
      screen: 'hr_documents',
      amount: () => 0,
      contentOf: content,
      stays: async (cloud, _sent, _asked, id) => `It is ${(await cloud.must(hr.harloLetterGet, { id }))?.letter_no}, and stays as it was issued.`,
      async like(cloud, { emp_id, cand_id }) {
        const letters = await cloud.must(hr.harloLetterList, {})
        return letters.filter(letter => letter.emp_id === emp_id && letter.cand_id === cand_id).map(({ id }) => ({ id }))
      },
      async read(cloud, id, { emp_id, cand_id }) {
        const letter = await cloud.must(hr.harloLetterGet, { id })
        if (!letter) return ''
        const unnumbered = (text: string) => text.replaceAll(letter.letter_no, '{{letter_no}}')
        return content({ emp_id, cand_id, subject: unnumbered(letter.subject), body: unnumbered(letter.body) })
      },
    },
    hr.harloLetterIssue,
    undefined,
    async (cloud, id) => ({ success: true, id, letter_no: (await cloud.must(hr.harloLetterGet, { id }))?.letter_no ?? '' }),
  )
