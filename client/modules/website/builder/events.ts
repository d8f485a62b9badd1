import { reactive } from 'vue'

type FileReceiver = (address: string) => void

/** Lets the user choose a file. Set while a builder is open. */
let answer: ((receive: FileReceiver) => void) | undefined

const events = reactive({
  loading: false,
  publishing: false,
  /**
   * Any editor can call this to let the user choose a file. `receive` is called with the address of the chosen file.
   */
  selectFileEvent: (receive: FileReceiver) => answer?.(receive),
})

export const useDpbEditorEvents = () => events

export const answerFileRequests = (given?: typeof answer) => (answer = given)
