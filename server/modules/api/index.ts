/*
 * Joins the endpoints of clients and providers into one app and registers `sealOlderFields` with
 * it.
 */
import { defineApp } from '../../core/app-module'
import './calls'
import clients from './clients'
import { sealOlderFields } from './pairs'
import providers from './providers'

const endpoints = [...clients, ...providers]

export default defineApp({ endpoints, needs: { sealed_event_fields: sealOlderFields } })
