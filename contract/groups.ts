/** The entries by what they have in common, in the order in which that first occurs. */
export const groupsOf = <Entry, Key>(entries: readonly Entry[], keyOf: (entry: Entry) => Key) => {
  const groups = new Map<Key, Entry[]>()
  for (const entry of entries) if (!groups.get(keyOf(entry))?.push(entry)) groups.set(keyOf(entry), [entry])
  return groups
}
