/*
 * Drives the login page through the document and against a fake server, from the empty form to the
 * home route. Before each test the document is emptied and the server gets new replies. A test
 * then mounts the page with open, usually fills and sends the form with attempt, and polls for
 * what follows. To play a failure or a second factor, a test swaps replies on the shared server
 * before it sends the form.
 */
import { NNotificationProvider } from 'naive-ui'
import { beforeEach, expect, it } from 'vitest'
import { h, nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import Login from './pages/Login.vue'
// Imported here, because loading it on demand can take longer than a test waits.
import './TwoFactorDialog.vue'

const names = ['auth-login', 'home', 'auth-forgot_password']
let server: ReturnType<typeof fakeServer>

beforeEach(() => {
  // The helpers search the whole document, so what an earlier test left there would be found
  // first.
  document.body.innerHTML = ''
  // Each token gets its own number, so a new captcha can be told from a used one.
  let solved = 0
  server = fakeServer({
    'POST auth/captcha': () => ({ token: `solved ${++solved}` }),
    'POST auth/login': 'session-token',
    'GET auth/user': { user: { id: 1 }, member: { id: 2 } },
  })
})

const open = () => {
  const routes = names.map(name => ({ path: `/${name}`, name, component: { render: () => null } }))
  const history = createMemoryHistory()
  // Set before the router is made, so that the first route is the login and not the root path,
  // which has no route here.
  history.replace('/auth-login')
  const router = createRouter({ history, routes })
  mount(NNotificationProvider, {}, { default: () => h(Login) }, router)
  // Returns a function and not the name itself, so that a test can poll it while the route
  // changes.
  return () => router.currentRoute.value.name
}

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!
const fill = (selector: string, text: string) => {
  const input = find<HTMLInputElement>(selector)
  input.value = text
  // Setting the value from code fires no event, so the page would not notice the text without this
  // one.
  input.dispatchEvent(new Event('input'))
}
const submit = () => find('form').dispatchEvent(new Event('submit', { cancelable: true }))
const button = () => find<HTMLButtonElement>('button[type=submit]')

const attempt = async () => {
  fill('input[type=email]', 'mona@example.com')
  fill('input[type=password]', 'secret')
  find('.n-checkbox').click()
  // The tick depends on a reply from the server, so it has to be awaited before the form is sent.
  await expect.poll(() => find('.n-checkbox').getAttribute('aria-checked')).toBe('true')
  submit()
}

it('sends nothing before the form is complete', async () => {
  open()
  fill('input[type=email]', 'mona')
  submit()
  // Once the messages are there the check of the form has run, so the empty list of requests below
  // is not simply read too early.
  await expect.poll(() => document.querySelectorAll('.invalid-feedback').length).toBe(3)
  expect(server.requests).toEqual([])
})

it('goes home once the user is loaded', async () => {
  const route = open()
  await attempt()
  await expect.poll(route).toBe('home')
  // The captcha was the first request, so the login is the second.
  expect(server.sent[1].data).toMatchObject({ email: 'mona@example.com', password: 'secret', recaptcha: 'solved 1' })
  // The button stays disabled after a success, so the form cannot be sent again from it.
  expect(button().disabled).toBe(true)
})

it.each([
  ['a wrong password', 'POST auth/login'],
  ['a user that cannot be loaded', 'GET auth/user'],
])('is free again, with a new captcha, after %s', async (_, request) => {
  // Kept so that the second attempt below can succeed.
  const reply = server.replies[request]
  server.replies[request] = () => {
    throw failure(422)
  }
  const route = open()
  await attempt()
  // Right after the submit the button may still be free, so the test waits for the request first.
  // Otherwise the next line could pass before anything was sent.
  await expect.poll(() => server.requests).toContain(request)
  await expect.poll(() => button().disabled).toBe(false)
  // The box must be clear again, because the next attempt clicks it once and expects it to be
  // ticked.
  expect(find('.n-checkbox').getAttribute('aria-checked')).toBe('false')
  expect([route(), document.querySelector('.invalid-feedback')]).toEqual(['auth-login', null])

  server.replies[request] = reply
  await attempt()
  await expect.poll(route).toBe('home')
})

it('shows the password on request', async () => {
  open()
  // Looked up before the click, because the selector no longer matches once the type is text.
  const password = find<HTMLInputElement>('input[type=password]')
  find('.n-input__eye').click()
  await expect.poll(() => password.type).toBe('text')
})

it('asks for the second factor until its six digits are right, from any keyboard', async () => {
  // A number in place of a token makes the page ask for the code. It is the user id, which has to
  // come back along with the code.
  server.replies['POST auth/login'] = 17
  server.replies['POST auth/login2fa'] = ({ data }: any) =>
    data.user_id === 17 && data.code === '123456' ? 'session-token' : Promise.reject(failure(422))
  const type = async (code: string) => {
    for (const [index, digit] of [...code].entries()) {
      fill(`.n-input-otp .n-input:nth-child(${index + 1}) input`, digit)
      // Each digit has its own input, and the tick lets the page take in one before the next is
      // typed.
      await nextTick()
    }
  }
  const route = open()
  await attempt()
  await expect.poll(() => document.querySelectorAll('.n-input-otp input').length).toBe(6)
  await type('999999')
  // The first input is emptied after a wrong code, which shows that the answer has arrived and
  // typing can start again.
  await expect.poll(() => find<HTMLInputElement>('.n-input-otp input').value).toBe('')
  // The first three are the Arabic digits for 1, 2 and 3. They have to be sent as 123, since the
  // fake server accepts only '123456'.
  await type('١٢٣456')
  await expect.poll(route).toBe('home')
  // Two full codes make two requests, so none was sent for a code that was still incomplete.
  expect(server.requests.filter(request => request.endsWith('login2fa'))).toHaveLength(2)
})
