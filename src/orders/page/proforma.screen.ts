import { proformaList } from './proforma-list.ts'

await proformaList()
