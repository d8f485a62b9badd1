export interface Account {
  email: string
  password: string
}

/** A running server: its address, and the folder with its mails. */
export interface Place {
  address: string
  mails: string
}

export const request = async (
  { address }: Place,
  path: string,
  headers: Record<string, string> = {},
  body?: object,
  method = body ? 'POST' : 'GET',
) => {
  const response = await fetch(`${address}/tenancy/${path}`, {
    method,
    headers: { 'content-type': 'application/json', ...headers },
    body: body && JSON.stringify(body),
  })
  return response.json()
}

/** What a browser stores after the user has chosen the sample company and, with an account, logged in. */
export const keptBy = async (place: Place, account?: Account) => {
  const { tenant } = (await request(place, 'central/tenants/demo')).tenant
  const headers = { 'tenant-key': tenant.public_key }
  const kept: Record<string, string> = { qv_tenant_subdomain: tenant.subdomain, qv_tenant_key: tenant.public_key }
  if (account) {
    const { token: recaptcha } = await request(place, 'auth/captcha', headers, {})
    const token = await request(place, 'auth/login', headers, { ...account, recaptcha })
    if (typeof token !== 'string') throw new Error(`${account.email} cannot log in: ${JSON.stringify(token)}`)
    kept.qv_tenant_auth = JSON.stringify(token)
  }
  return kept
}

/** The same as the storage of a new browser window. */
export const storageOf = async (place: Place, account?: Account) => {
  const localStorage = Object.entries(await keptBy(place, account)).map(([name, value]) => ({ name, value }))
  return { cookies: [], origins: [{ origin: place.address, localStorage }] }
}
