import type { Context } from '../../core/context'
import { provided } from '../../core/provided'

/** A member may be one of the employees, whose records HR keeps further up. */
export const employeeOf =
  provided<(context: Context, member_id: number) => Promise<unknown>>('the employee of a member')
