import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import { clientSettings } from './contract/client-settings.ts'

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))
const alias = { '@': path('client'), '@contract': path('contract'), '@server': path('server') }

/** The client for the phone app: `npm run build:mobile`. */
const phone = process.env.VITE_TARGET === 'mobile'

/**
 * What many pages share travels in a few files, so that a first visit does not ask for a hundred tiny ones. A group also
 * takes what its modules import, as far as no group above has it. Whatever no group names stays with its page.
 * Files that load later need the first one, so no module of the client may wait at its top level (`await import(...)`).
 */
const shared = [
  { name: 'start', tags: ['$initial' as const] },
  { name: 'login', test: /auth.pages.Login\.vue|layouts.auth.Layout\.vue/ },
  // Visitors book, apply and fill in forms. These groups are apart, so that they load nothing made for members.
  { name: 'forms', test: /(FieldCell|FormField|RecordPicker|UserAvatar)\.vue|(use-record-form|shared-resources)\.ts/ },
  { name: 'attachments', test: /FileManagerAttachments\.vue/ },
  { name: 'icons', test: /styles.icons\.css/ },
  // Pages and dialogs that load by themselves are counted, more than 600 in all.
  { name: 'common', minShareCount: 100 },
  { name: 'frame', test: /layouts.(main|modules).Layout\.vue|client.modules.index\.ts/ },
  { name: 'lines', test: /(RowsEditor|ItemSelectV2|CurrencySelect)\.vue/ },
]

const tests = (name: string, include: string[], options = {}) => ({
  extends: true as const,
  root: path('.'),
  test: { name, include, ...options },
})

/** Time limits are only for tests that hang. A machine that is busy, or whose disk is, must not reach them. */
const patient = { poll: { timeout: 20_000 } }
const forLongTests = { testTimeout: 900_000, hookTimeout: 900_000 }

/** Tests expect numbers in English, whatever the machine speaks. Their workers take this over. */
if (process.env.VITEST) process.env.LC_ALL = 'en_US.UTF-8'

/** Loaded for tests only, since a build needs nothing of Vitest. */
const sequencer = process.env.VITEST ? (await import('./scripts/longest-first.ts')).LongestFirst : undefined

export default defineConfig(({ isSsrBuild, command }) => ({
  // Tests are run again when anything below this folder has changed. They may also build the suite first.
  root: path(isSsrBuild || (process.env.VITEST && command === 'serve') ? '.' : 'client'),
  cacheDir: path('node_modules/.vite'),
  resolve: { alias },
  plugins: [
    vue(),
    {
      name: 'client-settings',
      transformIndexHtml: html => html.replace('{/* settings */}', JSON.stringify(clientSettings(process.env))),
    },
  ],
  build: isSsrBuild
    ? {
        outDir: path('dist/server'),
        // The server finds its workers from the folder of its own file.
        assetsDir: '',
        target: 'node20',
        rolldownOptions: { input: ['server/begin.ts', 'server/main.ts'] },
      }
    : {
        outDir: path(phone ? 'dist/mobile' : 'dist/client'),
        emptyOutDir: true,
        rolldownOptions: { output: { codeSplitting: { groups: shared } } },
      },
  server: {
    port: Number(process.env.DEV_PORT ?? 5173),
    proxy: {
      '/tenancy': {
        target: `http://localhost:${process.env.PORT ?? 4000}`,
        ws: true,
        // The client also has pages below this address, for example `/tenancy/mobile`.
        bypass: ({ url, headers }) =>
          headers.accept?.includes('text/html') && /^\/tenancy\/[\w-]+$/.test(url ?? '') ? '/index.html' : undefined,
      },
    },
  },
  test: {
    reporters: ['default', path('scripts/reporter.ts')],
    sequence: { sequencer },
    projects: [
      tests('unit', ['contract/**/*.test.ts', 'client/**/*.test.ts'], {
        environment: 'happy-dom',
        // Node's own web storage would replace that of the simulated browser.
        execArgv: process.allowedNodeEnvironmentFlags.has('--webstorage') ? ['--no-webstorage'] : [],
        testTimeout: 30_000,
        hookTimeout: 30_000,
        setupFiles: path('scripts/patience.ts'),
        expect: patient,
      }),
      // These files share the loaded apps and the database, since loading them takes longer than most tests. So they
      // must not use `vi.mock`.
      tests('server', ['server/**/*.test.ts'], {
        ...forLongTests,
        globalSetup: path('server/testing/setup.ts'),
        isolate: false,
        setupFiles: path('server/testing/restore.ts'),
        expect: patient,
      }),
      tests('browser', ['e2e/**/*.test.ts'], {
        ...forLongTests,
        globalSetup: [path('server/testing/setup.ts'), path('e2e/setup.ts')],
        maxConcurrency: 3,
        expect: { poll: { timeout: 30_000 } },
      }),
    ],
  },
}))
