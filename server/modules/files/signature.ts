/*
 * Lets an endpoint receive a signature drawn in the browser as the id of a stored file. The data
 * address is decoded and passed to `receive`, then `keepFile` runs the insert and the endpoint's
 * own answer in one callback. Without a drawing, `storeOnce` runs the endpoint with its body
 * unchanged.
 */
import { reshaped } from '../../core/asking'
import type { Endpoint } from '../../core/endpoint'
import { storeOnce } from '../../core/once'
import { invalid } from '../../core/refusal'
import { SentFile } from '../../core/sent-file'
import { keepFile, receive } from './disk'

const drawing = /^data:image\/(png|jpeg);base64,/

const receiveDrawing = async (address: unknown) => {
  const [head, kind] = (typeof address === 'string' && drawing.exec(address)) || []
  const bytes = head ? Buffer.from(String(address).slice(head.length), 'base64') : undefined
  const file = bytes?.length ? await receive(new SentFile(`signature.${kind}`, bytes)) : undefined
  // Also catches a malformed address or one without bytes, since `file` is then undefined. An
  // address that says png is refused if `receive` reports `image/jpeg`.
  if (file?.mime_type !== `image/${kind}`) throw invalid({ signature_image: 'wrong' })
  return file
}

/** Stores a drawn `signature_image` as a file. The endpoint then gets it as `signature_file_ids`. */
export const withDrawnSignature = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  ownTransactions: true,
  async answer(context) {
    const { signature_image } = context.body
    if (!signature_image) return storeOnce(context, inner => endpoint.answer(inner))
    return keepFile(context, await receiveDrawing(signature_image), async (inner, insert) => {
      const { id } = await insert({ disk: 'signatures' })
      const body = reshaped(context.body, ({ signature_image: _, ...sent }) => ({ ...sent, signature_file_ids: [id] }))
      return endpoint.answer({ ...inner, body })
    })
  },
})
