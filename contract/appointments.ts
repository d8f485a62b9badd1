/** How long an appointment with a member takes, and how far apart they can begin. */
export const slotMinutes = 30
