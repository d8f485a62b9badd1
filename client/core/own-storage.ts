const company = 'qv_tenant_key'
const token = 'qv_tenant_auth'
const person = 'qv_tenant_user'
const own = [company, 'qv_tenant_subdomain', token, person, 'qv_branch', 'qv_branch_id']

/** What another tab has changed since, as this page knows it. */
const kept = new Map<string, string | null>()

addEventListener('storage', ({ key, oldValue, newValue }) => {
  // The same person has logged in again, which has ended the login that this page had.
  if (key === person && newValue && newValue === kept.get(person) && !kept.has(company))
    return [person, token].forEach(name => kept.delete(name))
  if (!key || !own.includes(key) || kept.has(key)) return
  // Where nobody is logged in, a login in another tab holds here too, unless that one has gone to another company.
  if (oldValue !== null || kept.has(company)) kept.set(key, oldValue)
})

const store = (key: string, value: string | null) =>
  value === null ? localStorage.removeItem(key) : localStorage.setItem(key, value)

// A reload, and what is opened from here in a new tab, begin with what is stored.
addEventListener('focus', () => {
  kept.forEach((value, key) => store(key, value))
  kept.clear()
})

/** To be called at each login and return: tabs are told of a value only when it changes. */
export const tellWhoWorks = (user_id: number) => {
  localStorage.removeItem(person)
  ownStorage.setItem(person, String(user_id))
}

/**
 * The browser's storage, which all tabs share, for what says in which company, as whom and in which branch a page works.
 * That stays as it is for this page when another tab changes it: whatever is open here would else be saved elsewhere, or
 * in another person's name.
 */
export const ownStorage = {
  getItem: (key: string) => (kept.has(key) ? kept.get(key)! : localStorage.getItem(key)),
  setItem(key: string, value: string) {
    kept.delete(key)
    localStorage.setItem(key, value)
  },
  removeItem(key: string) {
    if (kept.has(key)) kept.set(key, null)
    else localStorage.removeItem(key)
  },
}
