import { onBeforeUnmount, onMounted, type Ref } from 'vue'

interface Receiver {
  element: Ref<HTMLElement | null>
  accepts: () => boolean
  receive: (files: File[]) => void
}

/** All controls that accept pasted files. Each paste goes to only one of them. */
const receivers = new Set<Receiver>()

/** The control with the focus. Without one, the only control in the open dialog or on the page. */
const chosenReceiver = () => {
  const focused = document.activeElement as HTMLElement | null
  const mounted = [...receivers].filter(({ element, accepts }) => element.value && accepts())
  const own = mounted.find(({ element }) => element.value!.contains(focused))
  if (own) return own
  const frame = focused?.closest('[role="dialog"]') ?? document
  const near = mounted.filter(({ element }) => frame.contains(element.value))
  return near.length === 1 ? near[0] : undefined
}

const isTextEditor = (target: EventTarget | null) =>
  target instanceof HTMLElement && Boolean(target.closest('[contenteditable=""], [contenteditable="true"]'))

/** Office programs copy a text together with a picture of it. Then the user wants the text. */
export const pastedFiles = ({ clipboardData: data }: ClipboardEvent) =>
  !data || ['text/plain', 'text/html'].every(type => data.types.includes(type)) ? [] : [...data.files]

const paste = (event: ClipboardEvent) => {
  const files = pastedFiles(event)
  if (!files.length || event.defaultPrevented || isTextEditor(event.target)) return
  const receiver = chosenReceiver()
  if (!receiver) return
  event.preventDefault()
  receiver.receive(files)
}

export const usePastedFiles = (receiver: Receiver) => {
  onMounted(() => {
    if (!receivers.size) document.addEventListener('paste', paste)
    receivers.add(receiver)
  })
  onBeforeUnmount(() => {
    receivers.delete(receiver)
    if (!receivers.size) document.removeEventListener('paste', paste)
  })
}
