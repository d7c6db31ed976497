/** Builds the client and holds it to its size budget. */
import { prepare, runTool } from './lib/run.js'

prepare()
runTool('vite', ['build', '--logLevel', 'warn'])
await import('./size-budget.js')
