import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { build, type Rolldown } from 'vite'

const root = fileURLToPath(new URL('../..', import.meta.url))

/** Bundles a module with everything that it imports from the project, so that plain Node can run it. */
export async function buildProgram(entry: string): Promise<string> {
  const { output } = (await build({
    root,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    // Some modules import Vue components, which are then removed as unused code.
    plugins: [vue()],
    resolve: { alias: { '@': join(root, 'src') } },
    build: {
      ssr: join(root, entry),
      write: false,
      target: 'node20',
      rolldownOptions: { checks: { pluginTimings: false }, output: { codeSplitting: false } },
    },
  })) as Rolldown.RolldownOutput
  // Inside `node_modules`, so that package imports resolve. The process id keeps simultaneous builds apart.
  const folder = join(root, 'node_modules/.cache/programs')
  const file = join(folder, `${process.pid}-${entry.replaceAll(/\W/g, '-')}.mjs`)
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, output[0].code)
  return file
}
