// What the client and the signing agent on a member's machine say to each other.

export const signingAgentPort = 18088

/** What the agent answers in place of a signature, spelled as it spells them. */
export const agentFailures = [
  'NO_SOLTS_FOUND',
  'PASSWORD_INVAILD',
  'CERTIFICATE_NOT_FOUND',
  'NO_DEVICE_DETECTED',
] as const
export type AgentFailure = (typeof agentFailures)[number]

/** It looks like JSON, but the agent wants bare keys and single quotes. */
export const signingFrame = (document: string) =>
  `{Document:'${document.replace(/[\\']/g, '\\$&')}',Type:'SIGN_DOCUMENT'}`
