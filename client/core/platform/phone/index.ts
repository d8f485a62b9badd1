import { transport } from '../../http'
import { crashReporter } from '../../logger'
import { useAppUpdate } from '../app-update'
import { platform } from '../index'
import { sendFromPhone } from './http'
import { crashes } from './own-plugins'
import { shell } from './shell'

/** Replaces the browser's functions by those of the phone shell. Must run before the client's first request. */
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
