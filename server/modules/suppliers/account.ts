/*
 * Registers suppliers with the books as account owners when loaded.
 */
import { defineAccountOwner } from '../books'
import { suppliers } from './tables'

defineAccountOwner(suppliers, 'suppliers', supplier => supplier, undefined, suppliers.name)
