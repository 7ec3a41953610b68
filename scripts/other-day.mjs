// Loaded before a program of the tests.
import { setClock } from './clock.mjs'

setClock(Number(process.env.CLOCK_AHEAD ?? 0))
