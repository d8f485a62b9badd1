// Checks the types of the given files and folders, or of everything. What needs types to be seen is checked along with them.
import { ESLint } from 'eslint'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { createServer } from 'node:net'
import { resolve, sep } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import tseslint from 'typescript-eslint'

/**
 * Waits until no other check runs. A port serves as the lock, since the system frees it when the process ends in any
 * way.
 */
const takeTurn = async () => {
  const free = () =>
    new Promise(answer => {
      const lock = createServer().on('error', error => answer(error.code !== 'EADDRINUSE'))
      lock.listen(24817, '127.0.0.1', () => answer(true)).unref()
    })
  if (await free()) return
  console.log('Waiting for another whole type check on this machine (it holds port 24817) ...')
  while (!(await free())) await pause(1000)
}

const require = createRequire(import.meta.url)
const ts = require('typescript')

/** Of the files that the chosen ones import, the compiler works out only the types that are used. */
const compile = isChosen => {
  // The compiler's extension for Vue components, in the versions that vue-tsc uses.
  const ofVueTsc = createRequire(require.resolve('vue-tsc'))
  const vue = ofVueTsc('@vue/language-core')
  const { proxyCreateProgram } = ofVueTsc('@volar/typescript')

  const { config } = ts.readConfigFile('tsconfig.json', ts.sys.readFile)
  const components = [{ extension: 'vue', isMixedContent: true, scriptKind: ts.ScriptKind.Deferred }]
  const project = ts.parseJsonConfigFileContent(config, ts.sys, resolve(), {}, resolve('tsconfig.json'), [], components)
  const { vueOptions } = vue.createParsedCommandLine(ts, ts.sys, resolve('tsconfig.json'))

  const chosen = project.fileNames.filter(isChosen)
  // Such a file changes the types of files that do not import it.
  const widensOthers = file => /^declare (module|global)/m.test(readFileSync(file, 'utf8'))
  const options = { ...project.options, allowNonTsExtensions: true }
  const host = ts.createCompilerHost(options)
  host.jsDocParsingMode = ts.JSDocParsingMode.ParseForTypeErrors
  const program = proxyCreateProgram(ts, ts.createProgram, () => ({
    languagePlugins: [vue.createVueLanguagePlugin(ts, options, vueOptions, id => id)],
  }))({ host, options, rootNames: [...chosen, ...project.fileNames.filter(widensOthers)] })
  return { host, program, chosen }
}

/** A check that nobody waits for refuses nothing: its failure would only reach the log. */
const findForgotten = async (program, files) => {
  const eslint = new ESLint({
    overrideConfigFile: true,
    overrideConfig: {
      files: ['**/*.{ts,js,mjs}'],
      languageOptions: { parser: tseslint.parser, parserOptions: { programs: [program] } },
      linterOptions: { reportUnusedDisableDirectives: 'off' },
      plugins: { '@typescript-eslint': tseslint.plugin },
      rules: { '@typescript-eslint/no-floating-promises': 'error' },
    },
  })
  const found = files.length ? await eslint.lintFiles(files) : []
  return (await eslint.loadFormatter()).format(found)
}

const paths = process.argv.slice(2)
if (!paths.length) await takeTurn()
const isIn = folders => file => folders.some(path => `${resolve(file)}${sep}`.startsWith(`${resolve(path)}${sep}`))
const { host, program, chosen } = compile(isIn(paths.length ? paths : ['.']))
const mistakes = [
  ...program.getOptionsDiagnostics(),
  ...program.getGlobalDiagnostics(),
  ...chosen
    .map(file => program.getSourceFile(file))
    .flatMap(file => [...program.getSyntacticDiagnostics(file), ...program.getSemanticDiagnostics(file)]),
]
const forgotten = await findForgotten(program, chosen.filter(isIn(['server', 'scripts'])))
process.stdout.write(ts.formatDiagnostics(mistakes, host) + forgotten)
process.exitCode = mistakes.length || forgotten ? 1 : 0
