// The details of a dish that guests read on their phones: its description, its ingredients, and when it is served.

export const foodTypes = { 1: 'Veg', 2: 'Non-Veg', 3: 'Eggetarian' } as const
export type FoodType = keyof typeof foodTypes

export interface MenuCategory {
  category: string
  products: number
  image_url: string
}

/** A dish in the list. */
export interface MenuProductRow {
  prod_id: number
  prod_name: string
  category: string
  brand_name: string
  prod_price: number | null
  image_url: string
  food_type: number | null
  /** 0: not available. */
  is_available: number | null
  has_details: boolean
}

/** Times of day on the 24-hour clock: "09:30". */
export interface Slot {
  start_time: string
  end_time: string
}

export interface MenuDetails {
  short_desc: string
  about_item: string
  ingredients: string
  allergen_info: string
  food_type: number | null
  /** 0: not available. */
  is_available: number | null
  time_slots: Slot[]
}

export type MenuProduct = Omit<MenuProductRow, 'food_type' | 'is_available' | 'has_details'> & { details: MenuDetails | null }

export const mostSlots = 10
export const isBlank = ({ start_time, end_time }: Slot) => !start_time && !end_time
export const hasBothTimes = ({ start_time, end_time }: Slot) => Boolean(start_time && end_time)
export const inOrder = (slots: readonly Slot[]) => slots.toSorted((one, other) => (one.start_time < other.start_time ? -1 : 1))

const span = ({ start_time, end_time }: Slot) => `${start_time} - ${end_time}`

/**
 * Returns a message about the first wrong time in `slots`, or undefined when all are right. A time must have a start and a later end, and must not overlap
 * another.
 */
export function slotFault(slots: readonly Slot[]) {
  for (const slot of slots) {
    if (!hasBothTimes(slot)) return 'Enter both start time and end time.'
    if (slot.start_time >= slot.end_time) return `End time must be after start time within the same day (${span(slot)}).`
  }
  const sorted = inOrder(slots)
  const later = sorted.findIndex((slot, place) => place > 0 && slot.start_time < sorted[place - 1]!.end_time)
  return later < 0 ? undefined : `Time slots overlap: ${span(sorted[later - 1]!)} and ${span(sorted[later]!)}.`
}

/**
 * True when guests can order the dish at the time `clock`, such as "09:30". The dish must be available. If it has `time_slots`, `clock` must be in one of them.
 * A dish without `details` can always be ordered.
 */
export const canBeOrdered = (details: Pick<MenuDetails, 'is_available' | 'time_slots'> | null | undefined, clock: string) =>
  !details ||
  (details.is_available !== 0 &&
    (details.time_slots.length === 0 || details.time_slots.some(({ start_time, end_time }) => start_time <= clock && clock < end_time)))

/** The largest size of a category's picture, in bytes. */
export const largestImage = 3 * 1024 * 1024
/** Returns why a file can't be a category's picture, as title and text of a message. Undefined when the file is right: a WebP of at most 3 MB. */
export function imageFault({ name, type, size }: { name: string; type: string; size: number }) {
  if (type !== 'image/webp' && !/\.webp$/i.test(name))
    return { title: 'WebP only', text: 'Please choose a .webp image. Other formats (JPG, PNG…) are not allowed.' }
  return size > largestImage ? { title: 'Image too large', text: 'The image must be 3 MB or smaller.' } : undefined
}
