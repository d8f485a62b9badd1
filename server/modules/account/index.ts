import { post } from '../../core/endpoint'
import { changeAvatar } from './avatar'
import { changePassword } from './password'

export default [
  post('account/password', changePassword, { for: 'user', ownTransactions: true }),
  post('account/avatar', changeAvatar, { for: 'user', ownTransactions: true }),
]
