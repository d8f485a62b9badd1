// People who open one page after the other without a pause. They run in a thread of their own, because one thread
// cannot ask as fast as several processes answer.
import { Agent, get } from 'node:http'
import { parentPort, workerData } from 'node:worker_threads'

const { addresses, pages, people } = workerData
const agent = new Agent({ keepAlive: true })
let asked = 0

const ask = (url, headers) =>
  new Promise((resolve, reject) => {
    const asked = get(url, { agent, headers }, answer => {
      answer.resume().on('end', () => (answer.statusCode === 200 ? resolve() : reject(`${url}: ${answer.statusCode}`)))
    })
    asked.on('error', reject)
  })

parentPort.on('message', async seconds => {
  const taken = []
  const end = performance.now() + seconds * 1000
  const person = async ({ headers, turn }) => {
    for (; performance.now() < end; turn++)
      for (const path of pages[turn % pages.length]) {
        const begun = performance.now()
        await ask(`${addresses[asked++ % addresses.length]}/tenancy/modules/${path}`, headers)
        taken.push(performance.now() - begun)
      }
  }
  await Promise.all(people.map(person))
  parentPort.postMessage(taken)
})
