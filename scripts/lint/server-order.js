import { readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

const server = fileURLToPath(new URL('../../server', import.meta.url))
const list = readFileSync(join(server, 'modules/index.ts'), 'utf8')

const folders = new Map(
  [...list.matchAll(/^import (\w+) from '\.\/([\w-]+)'/gm)].map(([, name, folder]) => [name, folder]),
)
const foldersIn = constant =>
  new RegExp(`const ${constant}\\b[^=]*=[^[]*\\[([^\\]]*)\\]`)
    .exec(list)[1]
    .replace(/\/\/.*/g, '')
    .match(/\w+/g)
    .flatMap(name => folders.get(name) ?? [])

const floors = new Map([
  ['core', 0],
  ['settings', 0],
  ...foldersIn('shared').map(folder => [`modules/${folder}`, 1]),
  ...foldersIn('apps').map((folder, index) => [`modules/${folder}`, index + 2]),
])

/** For example "core" or "modules/team". Undefined for files outside of the server. */
const partOf = path => {
  const [first, second] = relative(server, path).replace(/\.ts$/, '').split(sep)
  if (first === '..') return undefined
  return first === 'modules' && second && second !== 'index' ? `modules/${second}` : first
}

const rule = {
  meta: { schema: [] },
  create(context) {
    const own = partOf(context.filename)
    const check = ({ source }) => {
      const path = String(source?.value).replace(/^@server/, server)
      const other =
        (path.startsWith('.') || path.startsWith(server)) && partOf(resolve(dirname(context.filename), path))
      if (!other || other === own || floors.get(other) <= floors.get(own)) return
      const unlisted = [own, other].find(part => part.startsWith('modules/') && !floors.has(part))
      const message = unlisted
        ? `${unlisted} has no place in server/modules/index.ts.`
        : `${other} stands above ${own}. Let it provide or register what is needed here, or listen to an event.`
      context.report({ node: source, message })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

/** Imports in the server go in one direction: down the list in `server/modules/index.ts`, and then to core. */
export const serverOrder = {
  files: ['server/core/**/*.ts', 'server/modules/*/**/*.ts'],
  ignores: ['**/*.test.ts', '**/bench.ts', '**/proof.ts'],
  plugins: { server: { rules: { order: rule } } },
  rules: { 'server/order': 'error' },
}
