import type { Database, Value } from '../../src/books/database.ts'

/** The same books, with a memory for answers: for whoever asks a lot and writes next to nothing. */
export function remembering(db: Database): Database {
  const answers = new Map<string, Promise<unknown[]>>()
  return {
    ...db,
    query<R>(sql: string, ...values: Value[]) {
      const asked = [sql, ...values].join('\0')
      const answer = answers.get(asked) ?? db.query(sql, ...values)
      answers.set(asked, answer)
      return answer as Promise<R[]>
    },
    insert(table, row) {
      for (const asked of answers.keys()) if (asked.includes(table)) answers.delete(asked)
      return db.insert(table, row)
    },
  }
}
