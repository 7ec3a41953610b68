// Tells other makers' add-ons when Ctrl+D, Ctrl+F and Ctrl+J belong to a payment. Bills have these keys in their own pop-up, and don't import this.
import { fillsPayment } from '../../toolkit/page/keys.ts'
import { publish } from '../../toolkit/page/publish.ts'

publish({ PayShortcuts: { claims: fillsPayment } })
