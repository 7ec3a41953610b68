// Says when the Shop Server makes a backup, and what that is called.
const HOUR = 3_600_000

export const mostBackups = 7

/** True when the last backup is more than 20 hours old, or there is none. */
export const isBackupDue = (last: string | undefined, now: number) => !(now - Date.parse(last ?? '') <= 20 * HOUR)

/** "nivra_shop-2026-03-03-09-05.sql" */
export const backupName = (database: string, at: Date) => `${database}-${at.toISOString().slice(0, 16).replace(/[T:]/g, '-')}.sql`
