// How products and their quantities are written on all pages for beats.
import { grouped, roundQuantity } from '../../toolkit/rules/inr.ts'
import type { BeatProduct } from '../operations.ts'

/** Writes a quantity with at most three decimals. */
export const count = (amount: number | string) => grouped(roundQuantity(Number(amount) || 0))
/** "Tea 250 g · Blue Lotus" */
export const productText = ({ prod_name, brand_name }: Pick<BeatProduct, 'prod_name' | 'brand_name'>) => [prod_name, brand_name].filter(Boolean).join(' · ')
