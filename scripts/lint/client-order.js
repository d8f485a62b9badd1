import { dirname, relative, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

const client = fileURLToPath(new URL('../../client', import.meta.url))

/**
 * The levels of the client; imports go down. Layouts and apps may use each other. The list of apps includes every page,
 * so only the start may import it.
 */
const floors = { locales: 0, core: 0, components: 1, layouts: 2, modules: 2, 'the list of apps': 3, boot: 3 }

const partOf = path => {
  const within = relative(client, path).split(sep).join('/')
  // These files belong to the apps, although they are in another folder, where they are found by their names.
  if (within.startsWith('components/notifications/apps/') && !within.includes('*')) return 'modules'
  return /^modules(\/index(\.ts)?)?$/.test(within) ? 'the list of apps' : within.split('/')[0]
}

const rule = {
  meta: { schema: [] },
  create(context) {
    const own = partOf(context.filename)
    const check = node => {
      const path = String(node?.value).replace(/^@(?=\/)/, client)
      if (!path.startsWith('.') && !path.startsWith(client)) return
      const other = partOf(resolve(dirname(context.filename), path))
      if (floors[other] > floors[own])
        context.report({ node, message: `${other} stands above ${own}. Move what is needed down, or hand it in.` })
    }
    return {
      'ImportDeclaration, ImportExpression, ExportNamedDeclaration, ExportAllDeclaration': ({ source }) =>
        check(source),
      'CallExpression[callee.object.type="MetaProperty"][callee.property.name="glob"] Literal': check,
    }
  },
}

/** Imports in the client go in one direction: from boot to apps and layouts, then to components, then to core. */
export const clientOrder = {
  files: ['client/**/*.{ts,vue}'],
  ignores: ['**/*.test.ts'],
  plugins: { client: { rules: { order: rule } } },
  rules: { 'client/order': 'error' },
}
