import type { Context } from '../../core/context'
import { provided } from '../../core/provided'

/** Whether a member has a target, now or later, so that commissions pay him. Targets are further up. */
export const hasTarget = provided<(context: Context, member_id: number) => Promise<boolean>>('the targets of a member')

/** The employee who belongs to a member, if there is one. HR's records are further up. */
export const employeeOf =
  provided<(context: Context, member_id: number) => Promise<unknown>>('the employee of a member')
