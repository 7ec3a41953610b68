import { forward } from './old-address.ts'

forward(0)
