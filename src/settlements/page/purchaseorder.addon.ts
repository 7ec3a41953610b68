import { installSetOff } from './set-off.ts'

installSetOff('purchase')
