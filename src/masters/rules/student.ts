// Tells students apart. They may share a name, so roll number and class count too.
import type { Party } from '../operations.ts'
import { student } from './party.ts'

type Told = Pick<Party, 'cus_name' | 'roll_no' | 'class_id'>

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()

/** True when both have the same name, roll number and class. False when a roll number or a class is missing. */
export const sameStudent = (one: Told, other: Told) =>
  plain(one.cus_name) !== '' &&
  plain(one.roll_no) !== '' &&
  Number(one.class_id) > 0 &&
  plain(one.cus_name) === plain(other.cus_name) &&
  plain(one.roll_no) === plain(other.roll_no) &&
  Number(one.class_id) === Number(other.class_id)

/** Returns another saved student with the name, roll number and class of `wanted`; undefined when there is none. */
export const studentLike = <Row extends Told & Pick<Party, 'id' | 'cus_cat'>>(among: readonly Row[], wanted: Told & Partial<Pick<Party, 'id'>>) =>
  among.find(row => row.cus_cat === student && row.id !== wanted.id && sameStudent(wanted, row))

/** Returns the message that a student with this name, roll number and class exists already. */
export const alreadyThere = ({ cus_name, roll_no, class_name }: Pick<Party, 'cus_name' | 'roll_no' | 'class_name'>) =>
  `A student with the same Name, Roll No. and Class already exists (${cus_name} – Roll No. ${roll_no}${class_name ? `, ${class_name}` : ''}).`
