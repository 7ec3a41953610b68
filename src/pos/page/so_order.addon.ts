import { storeVisits } from './leave-visit.ts'

storeVisits()
