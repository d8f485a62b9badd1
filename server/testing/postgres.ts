import { randomBytes } from 'node:crypto'
import pg from 'pg'

const nameOf = (address: string) => new URL(address).pathname.slice(1)

const ask = async (address: string, statement: string, values?: unknown[]) => {
  const client = new pg.Client(address)
  await client.connect()
  return (await client.query(statement, values).finally(() => client.end())).rows
}

/**
 * Makes an empty database on the server with this address, or a copy of another one there. The copy's name begins with
 * the original's.
 */
export const newDatabase = async (server: string, original?: string) => {
  const name = `${original ? nameOf(original) : 'quorvantis_test'}_${randomBytes(4).toString('hex')}`
  await ask(server, `create database ${name} ${original ? `template ${nameOf(original)}` : ''}`)
  return String(Object.assign(new URL(server), { pathname: name }))
}

/** Deletes a database and its copies. */
export const dropDatabases = async (server: string, original: string) => {
  const made = await ask(server, 'select datname from pg_database where starts_with(datname, $1)', [nameOf(original)])
  for (const { datname } of made) await ask(server, `drop database ${datname} with (force)`)
}
