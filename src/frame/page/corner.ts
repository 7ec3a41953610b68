import './corner.css'

/**
 * The height in pixels, above the window's edge, of each round button in the lower right corner. Their places are fixed, so none moves when another appears.
 */
export const corner = { lessons: 20, assistant: 74 }
