/**
 * One plan for all values guesses badly at ranges and searched texts, where no ids narrow the records anyway: it reads a
 * year as if it were a day.
 */
export const plannedByValues = /^(?![^]*"id" = any\(\$\d)[^]*((?<!<)[<>]=?|between|like) \(?\$\d/i

const mostKept = 400
const oftenUsed = 20

/**
 * A database server plans each query anew, which takes longer than running most. What a process asks again and again
 * gets a name here, under which every connection keeps its plan.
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
