/*
 * Makes customers owners of accounts, which take their name and currency.
 */
import { defineAccountOwner } from '../books'
import { customers } from './tables'

defineAccountOwner(
  customers,
  'customers',
  ({ company_name, currency }) => ({ name: company_name, currency }),
  undefined,
  customers.company_name,
)
