const whole = Symbol('whole')

/**
 * Some changes of a record, from a form that tells by itself what others have changed meanwhile. The whole of it goes
 * along unsent: it says under which other records this one lies.
 */
export const changesOf = <Changes extends object>(changes: Changes, record: object): Changes => ({
  ...changes,
  [whole]: record,
})

export const wholeOf = (changes: unknown): Record<string, any> | undefined =>
  (changes as { [whole]?: object } | undefined)?.[whole]
