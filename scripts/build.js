/** Builds the client. */

import { prepare, runTool } from './lib/run.js'

prepare()
runTool('vite', ['build', '--logLevel', 'warn'])
