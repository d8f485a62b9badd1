/*
 * Copies a text through the platform and confirms it only after that has succeeded; empty text
 * does nothing.
 */
import { t } from '../i18n'
import { platform } from '../platform'
import { useMessageStore } from '../stores/message'

export const copyToClipboard = async (text: string | null | undefined) => {
  if (!text) return
  await platform.copyText(text)
  useMessageStore().addMessage({ type: 'info', message: t('shared.copied_to_clipboard') })
}

export const useClipboardCopy = () => ({ copy: copyToClipboard })
