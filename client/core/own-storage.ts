const company = 'qv_tenant_key'
const token = 'qv_tenant_auth'
const person = 'qv_tenant_user'
const own = [company, 'qv_tenant_subdomain', token, person, 'qv_branch', 'qv_branch_id']

/** The values of this page for everything that another tab has changed since. */
const kept = new Map<string, string | null>()

addEventListener('storage', ({ key, oldValue, newValue }) => {
  // The same person has logged in again in another tab. That has ended this page's login, so the page uses the new one.
  if (key === person && newValue && newValue === kept.get(person) && !kept.has(company))
    return [person, token].forEach(name => kept.delete(name))
  if (!key || !own.includes(key) || kept.has(key)) return
  // If nobody is logged in here, this page takes over a login from another tab, unless that tab has changed to another
  // company.
  if (oldValue !== null || kept.has(company)) kept.set(key, oldValue)
})

const store = (key: string, value: string | null) =>
  value === null ? localStorage.removeItem(key) : localStorage.setItem(key, value)

// Stores this page's values again when it gets the focus. So a reload, and tabs that are opened from here, begin with
// them.
addEventListener('focus', () => {
  kept.forEach((value, key) => store(key, value))
  kept.clear()
})

/**
 * Call it at each login and when somebody returns. The value is removed first, because other tabs are informed only if
 * it changes.
 */
export const tellWhoWorks = (user_id: number) => {
  localStorage.removeItem(person)
  ownStorage.setItem(person, String(user_id))
}

/**
 * Access to the browser's storage for the company, the user and the branch of this page. All tabs share that storage.
 * But when another tab changes these values, this page keeps its own. Otherwise open forms would be saved in another
 * company or in another person's name.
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
