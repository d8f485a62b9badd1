/*
 * Reports imports that go the wrong way between the parts of the server. The parts get their
 * numbers from the text of `modules/index.ts`, which is read when the config loads, and an import
 * passes only if its target's number is not higher than that of the importing file. The `index.ts`
 * of an app is also checked for exports that no other part imports, which takes a scan of the
 * sources.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

const server = fileURLToPath(new URL('../../server', import.meta.url))
const list = readFileSync(join(server, 'modules/index.ts'), 'utf8')

const folders = new Map(
  [...list.matchAll(/^import (\w+) from '\.\/([\w-]+)'/gm)].map(([, name, folder]) => [name, folder]),
)
/**
 * Finds the array literal assigned to the constant, drops line comments and turns the imported
 * names into folders. Names without a matching import are skipped, but a missing constant throws
 * and stops the linter.
 */
const foldersIn = constant =>
  new RegExp(`const ${constant}\\b[^=]*=[^[]*\\[([^\\]]*)\\]`)
    .exec(list)[1]
    .replace(/\/\/.*/g, '')
    .match(/\w+/g)
    .flatMap(name => folders.get(name) ?? [])

/**
 * The position in `apps` is the rank: the first app gets 2, the third 4, so the third may import
 * from the first but not the reverse. Shared modules all have 1 and may use each other.
 */
const floors = new Map([
  ['core', 0],
  ['settings', 0],
  ...foldersIn('shared').map(folder => [`modules/${folder}`, 1]),
  ...foldersIn('apps').map((folder, index) => [`modules/${folder}`, index + 2]),
])

/** "core", "modules/team"; nothing for what lies outside of the server. */
const partOf = path => {
  const [first, second] = relative(server, path).replace(/\.ts$/, '').split(sep)
  if (first === '..') return undefined
  // The list itself becomes `modules`, which has no floor, so neither the core nor an app may
  // import it.
  return first === 'modules' && second && second !== 'index' ? `modules/${second}` : first
}

/** What an import names, as a path; nothing for packages. */
const targetOf = (file, source) => {
  const path = String(source).replace(/^@server/, server)
  return path.startsWith('.') || path.startsWith(server) ? resolve(dirname(file), path) : undefined
}

/** The apps that all others may use are open; any other is entered by these two of its files. */
const doors = ['', 'index', 'tables']
const isBehindDoor = (other, target) =>
  floors.get(other) > 1 && !doors.includes(relative(join(server, other), target).replace(/\.ts$/, ''))

/** By app, the names that others import from its `index.ts`. */
const readNames = () => {
  const names = new Map()
  const add = (file, source, found) => {
    const target = targetOf(file, source)
    const app = target && partOf(target)
    // Counts only imports by the folder's path; one that spells out `/index` adds nothing.
    if (app && app !== partOf(file) && target === join(server, app))
      names.set(app, [...(names.get(app) ?? []), ...found])
  }
  for (const root of [server, join(server, '../client'), join(server, '../contract')])
    for (const name of readdirSync(root, { recursive: true })) {
      if (!/\.(ts|vue)$/.test(name)) continue
      const file = join(root, name)
      const text = readFileSync(file, 'utf8')
      // Takes the name as exported: `{ type Team, add as addTeam }` notes Team and add, not
      // addTeam.
      for (const [, list, source] of text.matchAll(/^import (?:type )?\{([^}]*)\} from '([^']+)'/gm))
        add(file, source, list.replace(/\btype /g, '').match(/\w+(?= as )|(?<! as )\b\w+\b(?! as )/g) ?? [])
      for (const [, local, source] of text.matchAll(/^import \* as (\w+) from '([^']+)'/gm))
        add(
          file,
          source,
          [...text.matchAll(new RegExp(`\\b${local}\\.(\\w+)`, 'g'))].map(([, used]) => used),
        )
    }
  return names
}
/**
 * Filled when the first app's door is checked, then kept for the whole process.
 */
let read

const rule = {
  meta: { schema: [] },
  create(context) {
    const own = partOf(context.filename)
    const check = ({ source }) => {
      // An export without `from` has no source; it becomes the text "undefined", passes for a
      // package and is left alone.
      const target = targetOf(context.filename, source?.value)
      const other = target && partOf(target)
      if (!other || other === own) return
      // A part without a floor makes this comparison false, so its imports are reported below.
      if (floors.get(other) <= floors.get(own)) {
        if (isBehindDoor(other, target))
          context.report({ node: source, message: `Export it in server/${other}/index.ts, and import it from there.` })
        return
      }
      const unlisted = [own, other].find(part => part.startsWith('modules/') && !floors.has(part))
      const message = unlisted
        ? `${unlisted} has no place in server/modules/index.ts.`
        : `${other} stands above ${own}. Let it provide or register what is needed here, or listen to an event.`
      context.report({ node: source, message })
    }
    const isDoor = floors.get(own) > 1 && context.filename === join(server, own, 'index.ts')
    const checkOffer = ({ source, specifiers }) => {
      if (!source || !isDoor) return
      read ??= readNames()
      for (const { exported } of specifiers)
        if (!read.get(own)?.includes(exported.name))
          context.report({ node: exported, message: `No other app imports ${exported.name} from here.` })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration(node) {
        check(node)
        checkOffer(node)
      },
      ExportAllDeclaration(node) {
        check(node)
        if (isDoor) context.report({ node, message: 'Name what other apps use.' })
      },
    }
  },
}

/** Imports of the server go one way: down the list of `server/modules/index.ts`, and at last to the core. */
export const serverOrder = {
  files: ['server/core/**/*.ts', 'server/modules/*/**/*.ts'],
  ignores: ['**/*.test.ts', '**/bench.ts', '**/proof.ts'],
  plugins: { server: { rules: { order: rule } } },
  rules: { 'server/order': 'error' },
}
