import { printIds } from './patches.mjs'

printIds()
