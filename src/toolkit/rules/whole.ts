/**
 * A record with all that it can have: so every server tells it. Rules that read such records may still be given parts of them, and what a server has left
 * out where there is nothing.
 */
export type Whole<Record> = Record extends string | number | boolean
  ? Record
  : Record extends readonly (infer One)[]
    ? Whole<One>[]
    : { [Field in keyof Record]-?: Whole<Exclude<Record[Field], undefined>> }
