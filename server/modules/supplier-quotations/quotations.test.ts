/*
 * Runs one quotation through its life over the endpoints: refused, created, listed and deleted,
 * each step by a caller with different rights.
 */
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { salesTeam } from '../../testing/sales-team'
import { suppliers } from '../suppliers/tables'

const [path, projects] = ['modules/crm/supplier-quotations', 'modules/crm/projects']

test('a quotation names a supplier and a project that its author sees, and holds on to that project', async () => {
  const { here, owner, karim, sara, dokki } = await salesTeam()
  const buyer = await here.member({ apps: ['quotations'] })
  const [supplier] = await asOwner(here, ({ db }) =>
    db.insert(suppliers).values({ name: 'Oak', member_id: sara.id, currency: 'EUR', area_id: dokki.id }).returning(),
  )
  const project = (await buyer.post(projects, { name: 'Tower', area_id: dokki.id })).body.data
  const offer = { supplier_id: supplier.id, project_id: project.id, price: 10.555, currency: 'USD' }

  // The supplier belongs to Sara, so Karim already fails on it. Sara gets past the supplier but
  // not the buyer's project. The buyer may choose both, which leaves the price as the only fault.
  expect(Object.keys((await karim.post(path, offer)).body.errors)).toEqual(['supplier_id'])
  expect(Object.keys((await sara.post(path, offer)).body.errors)).toEqual(['project_id'])
  expect(Object.keys((await buyer.post(path, { ...offer, price: -1 })).body.errors)).toEqual(['price'])
  const { id, ...made } = (await buyer.post(path, offer)).body.data
  // 10.555 is rounded to 10.56, and the supplier's EUR wins over the USD that was sent.
  expect(made).toMatchObject({ price: 10.56, currency: 'EUR', member: { id: buyer.id }, supplier: { name: 'Oak' } })
  expect((await buyer.post(path, { ...offer, project_id: null })).body.data).toMatchObject({ project: null })

  expect((await sara.get(path)).body.data).toEqual([])
  // The project cannot go while the first quotation refers to it.
  expect((await owner.delete(`${projects}/${project.id}`)).status).toBe(409)
  expect((await buyer.delete(`${path}/${id}`)).status).toBe(403)
  expect((await owner.delete(`${path}/${id}`)).status).toBe(200)
})
