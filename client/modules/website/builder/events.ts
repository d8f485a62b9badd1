import { reactive } from 'vue'

type FileReceiver = (address: string) => void

/** Answers a request for a file, for as long as a builder is open. */
let answer: ((receive: FileReceiver) => void) | undefined

const events = reactive({
  loading: false,
  publishing: false,
  /** Any editor asks for a file by it; `receive` gets its address, if one is chosen. */
  selectFileEvent: (receive: FileReceiver) => answer?.(receive),
})

export const useDpbEditorEvents = () => events

export const answerFileRequests = (given?: typeof answer) => (answer = given)
