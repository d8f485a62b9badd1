// Checks the types of the given files and folders, or of everything.
import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { createServer } from 'node:net'
import { resolve, sep } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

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

/** This needs several gigabytes of memory, so only one runs at a time on a machine. */
const checkAll = async () => {
  await takeTurn()
  const args = ['--max-old-space-size=8192', 'node_modules/vue-tsc/bin/vue-tsc.js', '--noEmit']
  const running = spawn(process.execPath, args, { stdio: 'inherit' })
  process.on('SIGTERM', () => running.kill())
  running.on('exit', status => process.exit(status ?? 1))
}

/** Checks only the chosen files. Of the files that they import, the compiler works out only the types that are used. */
const checkSome = paths => {
  const require = createRequire(import.meta.url)
  const ts = require('typescript')
  // The compiler's extension for Vue components, in the versions that vue-tsc uses.
  const ofVueTsc = createRequire(require.resolve('vue-tsc'))
  const vue = ofVueTsc('@vue/language-core')
  const { proxyCreateProgram } = ofVueTsc('@volar/typescript')

  const { config } = ts.readConfigFile('tsconfig.json', ts.sys.readFile)
  const components = [{ extension: 'vue', isMixedContent: true, scriptKind: ts.ScriptKind.Deferred }]
  const project = ts.parseJsonConfigFileContent(config, ts.sys, resolve(), {}, resolve('tsconfig.json'), [], components)
  const { vueOptions } = vue.createParsedCommandLine(ts, ts.sys, resolve('tsconfig.json'))

  const isChosen = file => paths.some(path => `${resolve(file)}${sep}`.startsWith(`${resolve(path)}${sep}`))
  const chosen = project.fileNames.filter(isChosen)
  // Such a file changes the types of files that do not import it.
  const widensOthers = file => /^declare (module|global)/m.test(readFileSync(file, 'utf8'))
  const options = { ...project.options, allowNonTsExtensions: true }
  const host = ts.createCompilerHost(options)
  host.jsDocParsingMode = ts.JSDocParsingMode.ParseForTypeErrors
  const program = proxyCreateProgram(ts, ts.createProgram, () => ({
    languagePlugins: [vue.createVueLanguagePlugin(ts, options, vueOptions, id => id)],
  }))({ host, options, rootNames: [...chosen, ...project.fileNames.filter(widensOthers)] })

  const mistakes = chosen
    .map(file => program.getSourceFile(file))
    .flatMap(file => [...program.getSyntacticDiagnostics(file), ...program.getSemanticDiagnostics(file)])
  process.stdout.write(ts.formatDiagnostics(mistakes, host))
  process.exitCode = mistakes.length ? 1 : 0
}

const paths = process.argv.slice(2)
await (paths.length ? checkSome(paths) : checkAll())
