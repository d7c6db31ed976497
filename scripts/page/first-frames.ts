import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import vue from '@vitejs/plugin-vue'
import { build } from 'vite'
import { pageTags } from './page-tags.ts'

const root = fileURLToPath(new URL('../..', import.meta.url))
/** Inserted into the page, where it runs before the app's code */
const CHOICE = join(root, 'scripts/page/choose-frame.js')
const outDir = join(root, 'node_modules/.cache/first-frames')

async function drawFrames(mode: string): Promise<Record<string, string>> {
  await build({
    root,
    mode,
    configFile: false,
    logLevel: 'warn',
    plugins: [vue()],
    resolve: { alias: { '@': `${root}src` } },
    build: { ssr: 'scripts/page/draw-frames.ts', outDir, emptyOutDir: true, copyPublicDir: false },
  })
  const drawn = join(outDir, 'frames.json')
  await promisify(execFile)('node', [join(outDir, 'draw-frames.js'), drawn])
  return JSON.parse(await readFile(drawn, 'utf8'))
}

/** Writes first frames for visitors and runners into the built page, with the script that chooses one of them. */
export const firstFrames = () =>
  pageTags('strivon-first-frames', async (mode) => {
    const frames = Object.entries(await drawFrames(mode))
    return [
      ...frames.map(([name, children]) => ({ tag: 'template', attrs: { 'data-frame': name }, children })),
      { tag: 'div', attrs: { id: 'first-frame' } },
      { tag: 'script', children: await readFile(CHOICE, 'utf8') },
    ].map((tag) => ({ ...tag, injectTo: 'body' }))
  })
