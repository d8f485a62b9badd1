import { agentFailures, signingAgentPort, signingFrame, type AgentFailure } from '@contract/signing'
import { safeJsonParse } from '@contract/values'
import { onScopeDispose, reactive } from 'vue'
import { useInvoicesStore } from '../store'

type Document = { id: number; type: string }

/**
 * Signs one document: the server writes it as a text, the signing agent on the member's computer signs that text with
 * his token, and the server stores the signature. Signing again needs a new connection.
 */
export const useSigning = (finished: () => void) => {
  const store = useInvoicesStore()
  const run = reactive({
    step: 1,
    status: 'process' as 'process' | 'error' | 'finish',
    /** Why the agent could not sign. */
    failure: undefined as AgentFailure | undefined,
  })
  const agent = new WebSocket(`ws://localhost:${signingAgentPort}`)
  let document: Document | undefined
  let asked = false

  const fail = () => void (run.status = 'error')

  const sign = async () => {
    if (asked || run.step !== 2 || !document?.id) return
    asked = true
    const { id, type } = document
    const texts = await store.serializeEtaInvoices({ invoices_ids: [id], invoice_type: type })
    agent.send(signingFrame(decodeURIComponent(texts[id])))
  }

  const submit = async (frame: string) => {
    if (!asked || run.step !== 2 || run.status !== 'process') return
    const cades = safeJsonParse(frame, false)?.cades
    run.failure = agentFailures.find(code => code === cades)
    if (run.failure || typeof cades !== 'string') return fail()
    run.step = 3
    await store.submitEtaInvoices({ signatures: { [document!.id]: cades }, invoice_type: document!.type })
    Object.assign(run, { step: 4, status: 'finish' })
    finished()
  }

  agent.onopen = () => {
    run.step = 2
    sign().catch(fail)
  }
  agent.onmessage = ({ data }) => submit(data).catch(fail)
  // After its answer the agent is no longer needed and may close the connection.
  agent.onclose = agent.onerror = () => {
    if (run.step < 3 && run.status === 'process') Object.assign(run, { step: 1, status: 'error' })
  }
  onScopeDispose(() => agent.close())

  const setInvoice = (given: Document) => {
    if (!asked) document = given
    sign().catch(fail)
  }
  return { run, setInvoice }
}
