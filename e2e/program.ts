import { spawnSync } from 'node:child_process'
import { chromium } from 'playwright-core'

const onPath = (name: string) => spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' }).stdout.trim()

/**
 * Starts the small headless Chromium if it is installed, since it is much faster. The variable CHROMIUM names another
 * program.
 */
export const launchChromium = ({ whole = false } = {}) => {
  const names = [...(whole ? [] : ['chromium-headless-shell']), 'chromium', 'chromium-browser', 'google-chrome']
  return chromium.launch({
    executablePath: process.env.CHROMIUM ?? names.map(onPath).find(Boolean),
    args: ['--disable-background-networking', '--disable-quic', '--disable-gpu'],
  })
}
