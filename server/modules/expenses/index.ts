/*
 * Joins the endpoints of expenses and categories, the sample data and the field names into one
 * app.
 */
import { defineApp } from '../../core/app-module'
import categories from './categories'
import expenseEndpoints from './expenses'
import { sample } from './seed'
import { fieldNames } from './texts'

export { expenses } from './facts'

export default defineApp({ endpoints: [...expenseEndpoints, ...categories], sample, fieldNames })
