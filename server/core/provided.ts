/**
 * Something that is used here but that only an app further up can do. That app provides it when it is loaded:
 * `callers.provide({ … })`. Ask for it only when you need it: `callers().identify(context)`.
 */
export const provided = <T>(what: string) => {
  let given: T | undefined
  const use = () => {
    if (given === undefined) throw new Error(`No app provides ${what}`)
    return given
  }
  return Object.assign(use, { provide: (implementation: T) => void (given = implementation) })
}
