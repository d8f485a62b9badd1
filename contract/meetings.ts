/** A meeting between customers waits for its host's answer. */
export const meetingStatuses = ['pending', 'accepted', 'refused'] as const
