// When the Shop Server saves itself, and what its backups are called.
const HOUR = 3_600_000

export const mostBackups = 7

export const isBackupDue = (last: string | undefined, now: number) => !(now - Date.parse(last ?? '') <= 20 * HOUR)

/** "nivra_shop-2026-03-03-09-05.sql" */
export const backupName = (database: string, at: Date) => `${database}-${at.toISOString().slice(0, 16).replace(/[T:]/g, '-')}.sql`
