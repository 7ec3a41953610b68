// What runs on a Shop Server of the practice cloud: its program or, with a role, what its database lacks on this PC.
const [role, ...args] = process.argv.slice(2)
if (role) await (await import('./database-tools.ts')).run(role, args)
else await import('./program.ts')

export {}
