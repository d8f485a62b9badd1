/** A meeting between customers is pending until its host answers. */
export const meetingStatuses = ['pending', 'accepted', 'refused'] as const
