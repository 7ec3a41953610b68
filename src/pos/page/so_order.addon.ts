import { leaveVisits } from './leave-visit.ts'

leaveVisits()
