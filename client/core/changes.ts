const whole = Symbol('whole')

/**
 * Changes of a record from a form that itself notices what others have changed. The whole record is attached but not
 * sent. It is needed to find the address if the record is below others.
 */
export const changesOf = <Changes extends object>(changes: Changes, record: object): Changes => ({
  ...changes,
  [whole]: record,
})

export const wholeOf = (changes: unknown): Record<string, any> | undefined =>
  (changes as { [whole]?: object } | undefined)?.[whole]
