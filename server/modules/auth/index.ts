import { defineApp } from '../../core/app-module'
import { callers } from '../../core/callers'
import { get, post } from '../../core/endpoint'
import { solveCaptcha } from './captcha'
import { actAs, caller, identify, ownerUserId } from './identify'
import { login, loginWithCode, logout } from './login'
import { resetPassword, restorePassword } from './password'

callers.provide({ identify, actAs, ownerUserId })

// These wait for a password hash or an outside captcha. They also count attempts, which a refusal must not undo.
const outside = { for: 'anyone', ownTransactions: true } as const

const endpoints = [
  post('auth/captcha', solveCaptcha, { for: 'anyone' }),
  post('auth/login', login, outside),
  post('auth/login2fa', loginWithCode, outside),
  post('auth/password-restore', restorePassword, outside),
  post('auth/password-reset', resetPassword, outside),
  post('auth/logout', logout, { for: 'anyone' }),
  get('auth/user', caller, { for: 'user' }),
]

export default defineApp({ endpoints })
