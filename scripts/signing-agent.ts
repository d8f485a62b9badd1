/*
 * Starts the test signing agent by hand, with the failure that the first argument names, if any.
 */
import { agentFailures, signingAgentPort } from '@contract/signing'
import { startSigningAgent } from '../server/testing/signing-agent'

// An unknown or missing code gives undefined.
await startSigningAgent(agentFailures.find(code => code === process.argv[2]))
console.log(
  `A signing agent for trying listens at ws://localhost:${signingAgentPort}. Its signatures have no legal worth.`,
)
