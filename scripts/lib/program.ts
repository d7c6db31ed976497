import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { build, type Rolldown } from 'vite'

const root = fileURLToPath(new URL('../..', import.meta.url))

/** Makes one file of a module and all that it imports from the project, so that plain Node runs it at full speed. */
export async function buildProgram(entry: string): Promise<string> {
  const { output } = (await build({
    root,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    // Plain modules stand beside components; of those nothing stays.
    plugins: [vue()],
    resolve: { alias: { '@': join(root, 'src') } },
    build: {
      ssr: join(root, entry),
      write: false,
      target: 'node20',
      rolldownOptions: { checks: { pluginTimings: false }, output: { codeSplitting: false } },
    },
  })) as Rolldown.RolldownOutput
  // Beside the packages that it imports. Several runs may be under way.
  const folder = join(root, 'node_modules/.cache/programs')
  const file = join(folder, `${process.pid}-${entry.replaceAll(/\W/g, '-')}.mjs`)
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, output[0].code)
  return file
}
