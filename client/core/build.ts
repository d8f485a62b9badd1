import { clientSettings, type ClientSettings } from '@contract/client-settings'

const isMobile = import.meta.env.VITE_TARGET === 'mobile'

export const build = { isMobile, isWeb: !isMobile, target: isMobile ? 'mobile' : 'web', uri: import.meta.env.BASE_URL }

const given = document.getElementById('client-settings')?.textContent

export const settings: ClientSettings = { ...clientSettings({}), ...(given ? JSON.parse(given) : {}) }

/** The colors in `styles/colors.css`, for code that needs their values. */
export const theme = {
  style: {
    primary: '#0f5b82',
    primaryHover: '#14719f',
    primaryPressed: '#0a4563',
    success: '#157046',
    warning: '#8f5408',
    danger: '#b43028',
    info: '#2661a0',
    text: '#1b2b36',
    textMuted: '#546571',
  },
}

export const version = () => [1, 0, 0, 320].join('.')
