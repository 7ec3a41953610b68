export const superAdmin = 1
/** The user types that may manage the company's users. */
export const managers = [superAdmin, 2, 4]
