import './prepare.mjs'
import { spawn } from 'node:child_process'

// People open the client that Vite serves. So the server prints that address, and puts it into mails.
process.env.PUBLIC_URL ||= `http://localhost:${process.env.DEV_PORT ?? 5173}`

const commands = [
  ['tsx', 'watch', '--clear-screen=false', 'server/main.ts'],
  ['vite', '--clearScreen', 'false', '--strictPort'],
]
const running = commands.map(([command, ...args]) => spawn(`node_modules/.bin/${command}`, args, { stdio: 'inherit' }))
const stop = () => running.forEach(child => child.kill())
running.forEach(child => child.on('exit', stop))
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, stop)
