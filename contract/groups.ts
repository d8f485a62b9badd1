/** Groups entries by a key. The groups are in the order of their first entry. */
export const groupsOf = <Entry, Key>(entries: readonly Entry[], keyOf: (entry: Entry) => Key) => {
  const groups = new Map<Key, Entry[]>()
  for (const entry of entries) if (!groups.get(keyOf(entry))?.push(entry)) groups.set(keyOf(entry), [entry])
  return groups
}
