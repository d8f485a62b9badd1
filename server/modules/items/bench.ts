/*
 * Measures how long an import of 5,000 items takes and how long another request has to wait
 * meanwhile. The second run imports beside the items of the first, which shows whether stored
 * items slow it down.
 */
import { defineBench, print } from '../../testing/bench'
import { upload } from '../../testing/spreadsheets'

const path = 'modules/common/resources/items'

export default defineBench(async ({ owner }) => {
  const columns = ['name', 'code', 'barcode', 'unit', 'price', 'cost']
  const file = async (run: number) =>
    upload([
      columns,
      ...Array.from({ length: 5000 }, (_, row) => [
        `Part ${run}-${row}`,
        `P${run}-${row}`,
        `6${run}${row}`,
        'Box',
        20,
        10,
      ]),
    ])
  for (const run of [1, 2]) {
    const body = await file(run)
    const started = performance.now()
    let longest = 0
    let isDone = false
    // Deliberately not awaited, so the loop below can send requests alongside. The flag is set
    // before the status is checked; otherwise a failed import would keep that loop running.
    const importing = owner.post(`${path}/import`, body).then(({ status, body }) => {
      isDone = true
      if (status >= 400) throw new Error(JSON.stringify(body))
      return performance.now() - started
    })
    while (!isDone) {
      const asked = performance.now()
      await owner.get(`${path}?per_page=1`)
      longest = Math.max(longest, performance.now() - asked)
    }
    print(`Importing 5,000 items beside ${(run - 1) * 5000}`, await importing, 'ms')
    print('The longest that somebody else has waited meanwhile', longest, 'ms', { atMost: 1000 })
  }
})
