/**
 * Something that is used down here and that only an app further up can do. That app says how, when it is loaded:
 * `callers.provide({ … })`. Whoever needs it asks at the time of use: `callers().identify(context)`.
 */
export const provided = <T>(what: string) => {
  let given: T | undefined
  const use = () => {
    if (given === undefined) throw new Error(`No app provides ${what}`)
    return given
  }
  return Object.assign(use, { provide: (implementation: T) => void (given = implementation) })
}
