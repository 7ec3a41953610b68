import './corner.css'

/** What floats in the lower right corner, by its height above the window's edge. Each keeps its place, whichever of the others is there. */
export const corner = { lessons: 20, assistant: 74, photos: 128 }
