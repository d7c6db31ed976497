import { fork } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import type { TestProject } from 'vitest/node'
import { buildProgram } from '../../scripts/lib/program.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** The port at which a test asks for a world */
    worlds: number
  }
}

/** Runs beside all page tests; see `worlds.ts`. */
export default async function startWorlds({ provide }: TestProject) {
  const program = await buildProgram('tests/support/worlds.ts')
  const worlds = fork(program, { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] })
  const [port] = await once(worlds, 'message')
  rmSync(program)
  provide('worlds', port)
  return () => void worlds.disconnect()
}
