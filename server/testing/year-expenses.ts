/*
 * Fills a business year with cash expenses under two main categories and two subcategories. It
 * takes a company with its people and customers, writes to the tables directly as the owner, and
 * returns the category rows to the caller.
 */
import { asOwner } from '../core/callers'
import { cashExpenses, expenseCategories } from '../modules/expenses/tables'
import type { businessYear } from './year'

type Year = Pick<Awaited<ReturnType<typeof businessYear>>, 'here' | 'mona' | 'karim' | 'sara' | 'lotus' | 'palm'>

/** Adds expenses of 1,000.75 to the year 2024: 420.50 by Karim, 80.25 by Mona and 500 by Sara. */
export const yearExpenses = ({ here, mona, karim, sara, lotus, palm }: Year) =>
  asOwner(here, async ({ db }) => {
    const categories = (...names: { name: string; parent_id?: number }[]) =>
      db.insert(expenseCategories).values(names).returning()
    // These rows must exist first, because the id of Travel becomes the parent_id of Fuel and
    // Hotels.
    const [travel, hospitality] = await categories({ name: 'Travel' }, { name: 'Hospitality' })
    const [fuel, hotels] = await categories(...['Fuel', 'Hotels'].map(name => ({ name, parent_id: travel.id })))

    const spent = (member_id: number, day: string, amount: number, more = {}) => ({
      member_id,
      amount,
      date: new Date(`${day}T12:00:00.000Z`),
      ...more,
    })
    const onFuel = { category_id: travel.id, subcategory_id: fuel.id, customer_id: lotus.id }
    // The first four rows make the total: 120.50 and 300 count for Karim, 500 for Sara and 80.25
    // for Mona, which is 1,000.75.
    await db.insert(cashExpenses).values([
      spent(karim.id, '2024-03-01', 120.5, onFuel),
      // Sara has only entered this one; she has not spent it.
      spent(sara.id, '2024-03-15', 300, { ...onFuel, subcategory_id: hotels.id, expense_member_id: karim.id }),
      spent(sara.id, '2024-05-10', 500, { category_id: hospitality.id, customer_id: palm.id }),
      spent(mona.id, '2024-08-20', 80.25),
      // Neither of these counts for the year.
      spent(karim.id, '2024-03-20', 999, { ...onFuel, is_draft: true }),
      spent(karim.id, '2025-01-10', 70, onFuel),
    ])
    return { travel, hospitality, fuel, hotels }
  })
