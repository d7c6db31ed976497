import { fork } from 'node:child_process'
import { rmSync } from 'node:fs'
import type { TestProject } from 'vitest/node'
import { buildProgram } from '../../scripts/lib/program.ts'

/** `execArgv` sets the tests' clock. With another one, a record could seem older than what was there before it. */
async function startWorlds(execArgv: string[]) {
  const program = await buildProgram('tests/support/worlds.ts')
  const worlds = fork(program, { execArgv, stdio: ['ignore', 'ignore', 'inherit', 'ipc'] })
  const port = await new Promise<number>((resolve, reject) => {
    worlds.once('message', resolve)
    worlds.once('exit', () => reject(new Error('The local service ended at once')))
  })
  rmSync(program)
  return { port, stop: () => void worlds.disconnect() }
}

/**
 * Runs the service that all page tests share (`worlds.ts`), and restarts it with the edited code when tests are rerun.
 * If it doesn't start, only the tests that need it fail.
 */
export default async function keepWorlds(project: TestProject) {
  let stop = () => {}
  async function restart() {
    stop()
    try {
      const worlds = await startWorlds(project.config.execArgv)
      stop = worlds.stop
      project.provide('worlds', worlds.port)
    } catch (error) {
      stop = () => {}
      project.provide('worlds', String(error))
    }
  }
  await restart()
  project.onTestsRerun(restart)
  return () => stop()
}
