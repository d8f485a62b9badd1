import type { Context } from '../../core/context'
import { provided } from '../../core/provided'

/** The employee who belongs to a member, if there is one. HR's records are further up. */
export const employeeOf =
  provided<(context: Context, member_id: number) => Promise<unknown>>('the employee of a member')
