import { defineApp } from '../../core/app-module'
import './calls'
import clients from './clients'
import providers from './providers'

const endpoints = [...clients, ...providers]

export default defineApp({ endpoints })
