/*
 * Runs `offerPosOnly` once, when the page loads this module.
 */
import { offerPosOnly } from './pos-only.ts'

offerPosOnly()
