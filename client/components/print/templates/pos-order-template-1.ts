export { templateSetup } from './invoice-template-receipt'
