// GSTINs for the practice companies' parties, with the check character that real ones end with.

const marks = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** Returns a GSTIN: state code, PAN, the registration's number within the state, "Z", and the check character. */
export function gstin(state: string, pan: string, registration = '1') {
  const number = `${state}${pan}${registration}Z`
  const sum = [...number].reduce((total, mark, place) => {
    const product = marks.indexOf(mark) * (place % 2 === 0 ? 1 : 2)
    return total + Math.floor(product / 36) + (product % 36)
  }, 0)
  return number + marks[(36 - (sum % 36)) % 36]
}
