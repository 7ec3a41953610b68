// Starts what runs on a Shop Server of the practice cloud: its program or, with a role, what this PC's database lacks.
const [role, ...args] = process.argv.slice(2)
if (role) await (await import('./database-tools.ts')).actAs(role, args)
else await import('./program.ts')

export {}
