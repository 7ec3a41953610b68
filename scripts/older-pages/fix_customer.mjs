import { mend, patches } from './patches.mjs'

mend(patches.fix_customer)
