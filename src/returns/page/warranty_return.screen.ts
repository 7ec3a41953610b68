import { exchangePart } from './exchange-part.ts'
import { warrantyReturn } from './profile.ts'
import { returnEntry } from './return-entry.ts'

await returnEntry(warrantyReturn, exchangePart)
