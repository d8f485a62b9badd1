import { settings } from '@/core/build'
import { loadScript } from '@/core/helpers/page'
import { t } from '@/core/i18n'
import { agreed } from '@/core/stores/dialogs'
import { useMessageStore } from '@/core/stores/message'

interface LoginAnswer {
  status: string
  authResponse?: { accessToken: string }
}

interface FacebookSdk {
  init(options: Record<string, unknown>): void
  login(callback: (answer: LoginAnswer) => void, options: Record<string, unknown>): void
}

type FacebookWindow = Window & { FB?: FacebookSdk; fbq?: (...event: unknown[]) => void }

const page = window as FacebookWindow

/** Loads Facebook's script. Only the first call has an effect. */
export const prepareFacebook = (options: Record<string, unknown>) => {
  if (!settings.facebookAppId) return
  loadScript('https://connect.facebook.net/en_US/sdk.js', { async: true, crossorigin: 'anonymous' }, () =>
    page.FB?.init({ appId: settings.facebookAppId, ...options }),
  )
}

export const trackFacebook = (event: string, details: object) =>
  page.fbq?.('trackCustom', event, { appId: settings.facebookAppId, ...details })

/** Without a Facebook app id, tells the user so and lets him try the next steps. */
const standIn = async () => {
  const goesOn = await agreed({
    type: 'info',
    title: t('settings.sign_in_stand_in'),
    content: t('settings.sign_in_stand_in_tip'),
    positiveText: t('shared.continue'),
  })
  return goesOn ? 'stand-in' : undefined
}

/** The access token, or undefined if the user has not completed the login. */
export const loginToFacebook = async (options: Record<string, unknown>) => {
  if (!settings.facebookAppId) return standIn()
  const { FB } = page
  if (!FB) {
    useMessageStore().addMessage({ type: 'error', message: t('settings.sign_in_not_loaded') })
    return
  }
  return new Promise<string | undefined>(resolve =>
    FB.login(
      ({ status, authResponse }) => resolve(status === 'connected' ? authResponse?.accessToken : undefined),
      options,
    ),
  )
}
