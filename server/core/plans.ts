/**
 * Queries whose best plan depends on the values. With one plan for all values, a search by range or text would read a
 * year as if it were a day.
 */
export const plannedByValues = /^(?![^]*"id" = any\(\$\d)[^]*((?<!<)[<>]=?|between|like) \(?\$\d/i

const mostKept = 400
const oftenUsed = 20

/**
 * A database server plans each query anew, which often takes longer than running it. Queries that a process runs often
 * get a name here, and each connection keeps the plan of a named query.
 */
export const namesOfStatements = () => {
  const names = new Map<string, string>()
  const uses = new Map<string, number>()
  return (text: string) => {
    if (names.has(text) || names.size === mostKept) return names.get(text)
    const count = (uses.get(text) ?? 0) + 1
    if (uses.size === 10 * mostKept) uses.clear()
    uses.set(text, count)
    if (count === oftenUsed && !plannedByValues.test(text)) names.set(text, `kept_${names.size}`)
    return names.get(text)
  }
}
