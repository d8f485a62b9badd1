import { defineApp } from '../../core/app-module'

export default defineApp({ endpoints: [] })
