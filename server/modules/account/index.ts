import { defineApp } from '../../core/app-module'
import { bodySizes } from '../../core/body'
import { post } from '../../core/endpoint'
import { changeAvatar } from './avatar'
import { changePassword } from './password'

const endpoints = [
  post('account/password', changePassword, { for: 'user', ownTransactions: true }),
  post('account/avatar', changeAvatar, { for: 'user', ownTransactions: true, largestBody: bodySizes.upload }),
]

export default defineApp({ endpoints })
