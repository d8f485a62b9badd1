import type { Context } from '../../core/context'

const longest = 400

/**
 * Writes what became of a login into the server's log, as one line. Strangers choose the e-mail, so it can neither begin
 * a line of its own nor fill the log. For the same reason, attempts above the limits are not written.
 */
export const logLogin = (
  { address }: Context,
  email: string,
  outcome: 'Logged in' | 'Wrong password' | 'Code awaited' | 'Wrong code' | 'Not admitted',
) => console.log(`${outcome}: ${email} from ${address}`.replace(/\p{C}/gu, '?').slice(0, longest))
