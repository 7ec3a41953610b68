export const superAdmin = 1
/** They manage the company's users. */
export const managers = [superAdmin, 2, 4]
