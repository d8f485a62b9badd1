// Loaded into the suites that tests start. Their data end with the test, so no write has to wait until it is on the disk,
// which takes seconds while other programs keep the disk busy.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

fs.fsyncSync = () => {}
syncBuiltinESMExports()
