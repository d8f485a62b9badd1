// The messages between the client and the signing agent on a member's computer.

export const signingAgentPort = 18088

/** The errors that the agent sends instead of a signature. The spelling is the agent's own. */
export const agentFailures = [
  'NO_SOLTS_FOUND',
  'PASSWORD_INVAILD',
  'CERTIFICATE_NOT_FOUND',
  'NO_DEVICE_DETECTED',
] as const
export type AgentFailure = (typeof agentFailures)[number]

/** It looks like JSON, but the agent needs keys without quotes, and single quotes around values. */
export const signingFrame = (document: string) =>
  `{Document:'${document.replace(/[\\']/g, '\\$&')}',Type:'SIGN_DOCUMENT'}`
