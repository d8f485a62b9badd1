/**
 * The settings that a build or the hosting server gives to the client. An empty value switches a feature off, or
 * replaces it by a local simulation.
 */
export const clientSettingDefinitions = {
  apiHost: [
    'API_HOST',
    '',
    'address of the tenancy API host, as `https://api.example.com`; empty: the host that serves the client',
  ],
  domain: ['SUITE_DOMAIN', 'quorvantis.com', 'public domain of the suite, shown after each tenant name'],
  defaultSubdomain: [
    'DEFAULT_SUBDOMAIN',
    'app',
    'tenant assumed when none is stored; empty: first label of the host name',
  ],
  websiteUrl: ['WEBSITE_URL', 'https://quorvantis.com', 'product website'],
  documentationUrl: ['DOCUMENTATION_URL', 'https://docs.quorvantis.com', 'documentation site'],
  mediaHost: [
    'MEDIA_HOST',
    '',
    'address of the media server with the default pictures; empty: the host that serves the client',
  ],
  captchaHost: ['CAPTCHA_HOST', '', 'address of an outside captcha script; empty: the captcha of the local server'],
  captchaSiteKey: ['CAPTCHA_SITE_KEY', '', 'site key of the outside captcha'],
  pushProject: [
    'PUSH_PROJECT',
    '',
    'web settings of the Firebase project for push messages as JSON, from `apiKey` to `measurementId`; empty: no push messages',
  ],
  pushPublicKey: ['PUSH_PUBLIC_KEY', '', "public key of the project's web push certificate"],
  appStoreUrl: ['APP_STORE_URL', '', 'page of the phone app in the App Store'],
  facebookAppId: [
    'FACEBOOK_APP_ID',
    '',
    'app under which the suite signs in to Facebook and WhatsApp; empty: a local stand-in',
  ],
  googleApiKey: [
    'GOOGLE_API_KEY',
    '',
    'key of the Google API by which files are picked from Google Drive; empty: no such button',
  ],
  googleClientId: ['GOOGLE_CLIENT_ID', '', 'web OAuth client of the same Google project'],
  whatsappChatUrl: [
    'WHATSAPP_CHAT_URL',
    'https://api.whatsapp.com/send',
    'page that opens a WhatsApp chat with the number in its `phone`',
  ],
  whatsappShareUrl: [
    'WHATSAPP_SHARE_URL',
    'https://wa.me',
    'page that opens a WhatsApp chat with a prepared text (`{address}/{number}?text=`)',
  ],
  publicPageChannels: [
    'PUBLIC_PAGE_CHANNELS',
    '',
    '`1`: listens for messages to social pages on public channels, for an `API_HOST` that expects it; empty: on private ones',
  ],
  mapTileHost: [
    'MAP_TILE_HOST',
    'https://tile.openstreetmap.org',
    'address of a server of map tiles (`{address}/{z}/{x}/{y}.png`); empty: maps without streets',
  ],
} as const satisfies Record<string, readonly [variable: string, value: string, meaning: string]>

/**
 * Takes its keys from the definitions, so a setting added there is required here at once. Each
 * value is a plain string, also the one that holds JSON and the one that is switched on by `1`;
 * whoever reads them must parse them.
 */
export type ClientSettings = Record<keyof typeof clientSettingDefinitions, string>

/**
 * Reads each setting from the variable named in its definition, and takes the default only if that
 * variable is undefined. An empty string is kept, because `??` does not replace it:
 * `MAP_TILE_HOST` set to an empty text gives maps without streets, while leaving it out gives the
 * OpenStreetMap address. With `||`, a setting that has a default could not be switched off.
 * Nothing is trimmed or checked, and variables without a definition do not get into the result.
 * The cast restores the key names, which `Object.fromEntries` loses; it holds because every
 * definition yields one entry.
 */
export const clientSettings = (environment: Record<string, string | undefined>) =>
  Object.fromEntries(
    Object.entries(clientSettingDefinitions).map(([name, [variable, value]]) => [name, environment[variable] ?? value]),
  ) as ClientSettings
