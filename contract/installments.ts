interface Scheduled {
  status: string
  pay_at: Date | string
}

export const inSeconds = (moment: Date | string) => Math.floor(new Date(moment).getTime() / 1000)

/** Paid and past: it can still be confirmed, discounted or lowered, and deleted by the owner if it is the last. */
export const isLockedInstallment = ({ status, pay_at }: Scheduled, now = new Date()) =>
  status === 'completed' && inSeconds(pay_at) < inSeconds(now)
