// What consumers and unregistered buyers got, by place and rate.
import { openSection } from './section-page.ts'

await openSection('gstr1_b2cs')
