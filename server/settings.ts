/** All settings of the server by environment variable, each with its default and its meaning. */
export const serverSettingDefinitions = {
  PORT: ['4000', 'port of the suite'],
  HOST: ['127.0.0.1', 'network address on which the suite listens; `0.0.0.0` opens it to other machines'],
  DATA_DIR: ['data', 'folder of the embedded database and of uploaded files'],
  DATABASE_URL: ['', 'address of a PostgreSQL server (`postgres://...`) in place of the embedded database'],
  DEMO_SUBDOMAIN: ['demo', 'name of the company that the first start creates'],
  OWNER_EMAIL: ['owner@demo.example', "the demo owner's e-mail"],
  OWNER_PASSWORD: ['', "the demo owner's password at the first start; empty: a new one is made and printed"],
  SAMPLE_PASSWORD: [
    '',
    "password of the sample company's other people at the first start; empty: a new one is made and printed",
  ],
  PUBLIC_URL: [
    '',
    'address under which people reach the suite, for links in mails; empty: the address at which somebody has just reached it, or the local one',
  ],
  TRUST_PROXY: ['', '`1`: a reverse proxy stands in front and names the caller in `X-Forwarded-For`'],
  SECRET_KEY: ['', 'encrypts stored credentials of outside services; empty: a key file in the data folder'],
  MAIL_FOLDER: ['', 'folder in which every mail is left as a page, for trying things out; empty: none'],
  PRIVATE_HOSTS: [
    '',
    'hosts of the own network that the suite may call, such as a mail server, separated by commas; others are refused',
  ],
  SMS_EPUSH_URL: ['', "address of Epush's web interface for sending messages; empty: switched off"],
  SMS_SMB_URL: ['', "address of SMB's web interface for sending messages; empty: switched off"],
  SIGN_IN_STAND_IN: ['1', '`1`: a page of this server stands in for the sign-in with Google; empty: switched off'],
  WHATSAPP_STAND_IN: [
    '1',
    "`1`: a simulated phone pairs with members' WhatsApp channels, and their messages stay in the outbox; empty: switched off",
  ],
  FACEBOOK_GRAPH_URL: [
    'https://graph.facebook.com/v15.0',
    "address of Facebook's Graph API, for the pages of companies that have signed in there",
  ],
  PAGES_STAND_IN: [
    '1',
    '`1`: companies that have not signed in to Facebook get two simulated pages to try conversations on; empty: none',
  ],
  PUSH_ACCOUNT: [
    '',
    "key file of the push project's service account, for notifications on phones and in browsers; empty: none are sent",
  ],
  CAPTCHA_VERIFY_URL: ['', 'where answers of an outside captcha are checked; empty: the captcha of this server'],
  CAPTCHA_SECRET: ['', 'secret of the outside captcha'],
  STATEMENTS_HOST: ['', "address of the partner's customer-account API; empty: switched off"],
  STATEMENTS_SECRET: ['', "secret of the partner's API"],
  STATEMENTS_ACCOUNT: ['1205', "account number at the partner's API"],
} as const satisfies Record<string, readonly [value: string, meaning: string]>

/**
 * The names follow from the definitions, so a new setting needs only an entry there. Every value
 * is a text, including ports and switches, where '1' means on and an empty text off.
 */
export type ServerSettings = Record<keyof typeof serverSettingDefinitions, string>

/**
 * Read once when the module loads; later changes to the environment have no effect. The ?? lets a
 * variable that is set but empty win over the default, so an empty SIGN_IN_STAND_IN switches that
 * page off. With || the default '1' would come back. A variable such as PORT must therefore be
 * left unset, not empty, to get its default.
 */
export const serverSettings = Object.fromEntries(
  Object.entries(serverSettingDefinitions).map(([name, [value]]) => [name, process.env[name] ?? value]),
) as ServerSettings

/**
 * The address of a page of the suite for people outside. If no setting contains the suite's address, it is the one that
 * the caller uses.
 */
export const publicAddress = (path: string, origin?: string) =>
  new URL(path, serverSettings.PUBLIC_URL || origin || `http://localhost:${serverSettings.PORT}`).href

/** The address of a page of one tenant. It also works in a browser that has never chosen this tenant. */
export const tenantAddress = ({ tenant, origin }: { tenant: { subdomain: string }; origin?: string }, path: string) => {
  // PUBLIC_URL wins over the origin, and without either the address is localhost with the set
  // port, 4000 by default. A path that starts with a slash replaces any path within PUBLIC_URL,
  // because it is resolved as a link would be.
  const address = new URL(publicAddress(path, origin))
  // Set through the URL object, so the name is encoded and a query already in the path stays:
  // /a?b=1 becomes /a?b=1&__tenant=demo. A __tenant that the path already has is replaced, not
  // doubled, and a part after # stays at the end.
  address.searchParams.set('__tenant', tenant.subdomain)
  return address.href
}
