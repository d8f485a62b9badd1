/**
 * The tuple keeps its literal types, so unions can be derived.
 */
export const complaintStatuses = ['pending', 'closed'] as const
