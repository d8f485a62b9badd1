/** A member, or an employee together with his member. */
export interface Person {
  name: string
  user?: object | null
  member?: { user?: object | null } | null
}

export const userOf = (person: Person) => person.user ?? person.member?.user
