import { defineApp } from '../../core/app-module'

export { expenses } from './facts'

export default defineApp({ endpoints: [] })
