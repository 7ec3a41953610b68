/** Returns a map from each key to its rows. `by`: returns the key of a row. The keys are in the order of their first rows. */
export function groupsOf<Row, Key>(rows: readonly Row[], by: (row: Row, place: number) => Key) {
  const groups = new Map<Key, [Row, ...Row[]]>()
  for (const [place, row] of rows.entries()) {
    const key = by(row, place)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  return groups
}
