// Students may share names: a student is told by name, roll number and class.
import type { Party } from '../operations.ts'
import { student } from './party.ts'

type Told = Pick<Party, 'cus_name' | 'roll_no' | 'class_id'>

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()

/** Whether two are the same one. Who has no roll number or no class is nobody else. */
export const sameStudent = (one: Told, other: Told) =>
  plain(one.cus_name) !== '' &&
  plain(one.roll_no) !== '' &&
  Number(one.class_id) > 0 &&
  plain(one.cus_name) === plain(other.cus_name) &&
  plain(one.roll_no) === plain(other.roll_no) &&
  Number(one.class_id) === Number(other.class_id)

/** The student who is there already. */
export const studentLike = <Row extends Party>(among: readonly Row[], wanted: Told & Partial<Pick<Party, 'id'>>) =>
  among.find(row => row.cus_cat === student && row.id !== wanted.id && sameStudent(wanted, row))

export const alreadyThere = ({ cus_name, roll_no, class_name }: Party) =>
  `A student with the same Name, Roll No. and Class already exists (${cus_name} – Roll No. ${roll_no}${class_name ? `, ${class_name}` : ''}).`

/** Which of several of one name it is. */
export const classAndRoll = ({ roll_no, class_name }: Pick<Party, 'roll_no' | 'class_name'>) =>
  [class_name, roll_no && `Roll No ${roll_no}`].filter(Boolean).join(' · ')
