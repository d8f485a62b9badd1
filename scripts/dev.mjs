import './prepare.mjs'
import { spawn } from 'node:child_process'

const commands = [
  ['tsx', 'watch', '--clear-screen=false', 'server/main.ts'],
  ['vite', '--clearScreen', 'false'],
]
const running = commands.map(([command, ...args]) => spawn(`node_modules/.bin/${command}`, args, { stdio: 'inherit' }))
const stop = () => running.forEach(child => child.kill())
running.forEach(child => child.on('exit', stop))
process.on('SIGINT', stop)
