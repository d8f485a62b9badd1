import { transport } from '../../http'
import { crashReporter } from '../../logger'
import { useAppUpdate } from '../app-update'
import { platform } from '../index'
import { sendFromPhone } from './http'
import { crashes } from './own-plugins'
import { shell } from './shell'

/** Puts the phone shell in the browser's place, before the client's first request. */
export const enterShell = async () => {
  Object.assign(platform, shell)
  const { platform: system, updateVersion, loadUpdateVersion } = useAppUpdate()
  Object.assign(transport, {
    send: sendFromPhone,
    takesFilePaths: true,
    headers: () => ({ 'mobile-session': 'true', 'mobile-version': updateVersion.value, 'mobile-os': system }),
  })
  crashReporter.report = ({ message, stack }) => crashes?.record({ message, stack })
  await loadUpdateVersion().catch(() => {})
}
