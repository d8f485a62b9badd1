import { isNotNull } from 'drizzle-orm'
import { expect, onTestFinished, vi } from 'vitest'
import { Refused, type Message } from '../core/carrier'
import type { Company } from '../core/context'
import { drivers, outbox, type Channel } from '../core/outbox'
import { backgroundTasks } from '../core/tasks'

/**
 * A provider for tests that refuses everything sent to `refused`. It returns what it has accepted, once no message is
 * on its way.
 */
export const provider = ({ database, tenant }: Company, channel: Channel, refused?: string) => {
  const taken: Message[] = []
  drivers[channel] = async (message, from) => {
    if (message.to === refused) throw new Refused('Unknown receiver')
    if (from.id === tenant.id) taken.push(message)
  }
  onTestFinished(() => void delete drivers[channel])
  const onTheWay = () =>
    database.tenant(
      tenant.id,
      async db => (await db.$count(backgroundTasks)) + (await db.$count(outbox, isNotNull(outbox.due_at))),
    )
  return async () => {
    await vi.waitFor(async () => expect(await onTheWay()).toBe(0), { interval: 50 })
    return taken.splice(0).sort((one, other) => one.id - other.id)
  }
}
