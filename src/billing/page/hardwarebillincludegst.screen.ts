import { forward } from './old-address.ts'

forward(1)
