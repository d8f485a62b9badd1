/*
 * Tests claims on a data folder against a real second process, real file modes and the mark of a
 * copied database. A successful claim returns its release function, which the tests call at once
 * so that this process stops listening there. A killed holder never makes that call, so the next
 * claim has to clear up after it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../testing/data'
import { askRunningServer, claimFolder, FolderInUse, keepPrivate, markCopied } from './folder'

test('a folder is held as long as its process lives, also when that is killed', async () => {
  // Sixteen characters eight times make 128 bytes, above the 70 from which a folder is reached
  // through a short link.
  const folder = join(temporaryFolder(), 'a-long-way-down-'.repeat(8))
  const program = `const { claimFolder } = await import('./server/core/folder.ts')
    await claimFolder(process.argv[1], async number => number + 1)
    setInterval(() => console.log('held'), 10)`
  const other = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', program, folder])
  try {
    await once(other.stdout, 'data')
    await expect(claimFolder(folder)).rejects.toThrow(FolderInUse)
    expect(await askRunningServer(folder, 41)).toBe(42)
  } finally {
    // SIGKILL runs no exit handler, so the socket file stays behind, and the claim below must
    // notice that nobody listens there.
    other.kill('SIGKILL')
  }
  await once(other, 'exit')
  ;(await claimFolder(folder))()
})

test('other accounts of the machine cannot open the data folder, unless a group was let in alone or all share it', () => {
  const told = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => told.mockRestore())
  const made = join(temporaryFolder(), 'data')
  const rights = () => (keepPrivate(made), (statSync(made).mode & 0o1777).toString(8))
  expect(rights()).toBe('700')
  // 755 lets others in and becomes 700; 750 shuts them out and stays; 1777 has the sticky bit and
  // is only reported.
  const kept = [0o755, 0o750, 0o1777].map(given => (chmodSync(made, given), rights()))
  expect(kept).toEqual(['700', '750', '1777'])
})

test('of those that come at the same moment, never two get the folder', async () => {
  const folder = temporaryFolder()
  const claims = await Promise.allSettled(Array.from({ length: 5 }, () => claimFolder(folder)))
  const held = claims.filter(claim => claim.status === 'fulfilled')
  // Claims that see each other all give up, so it is also right if none succeeds.
  expect(held.length).toBeLessThan(2)
  held.forEach(({ value: release }) => release())
})

test('a folder whose data went to PostgreSQL opens only after the file that the refusal names is deleted', async () => {
  const folder = temporaryFolder()
  markCopied(folder)
  const { message } = await claimFolder(folder).catch(error => error)
  expect(message).toMatch(/went to PostgreSQL on \d{4}-\d\d-\d\d\. To go on, set DATABASE_URL/)
  rmSync(/delete the file "(.+)"/.exec(message)![1])
  ;(await claimFolder(folder))()
})
