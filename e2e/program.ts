import { spawnSync } from 'node:child_process'

/** Where Chromium is on this machine; the variable CHROMIUM names another one. */
export const chromiumProgram = () =>
  process.env.CHROMIUM ??
  ['chromium', 'chromium-browser', 'google-chrome']
    .map(name => spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' }).stdout.trim())
    .find(Boolean)
