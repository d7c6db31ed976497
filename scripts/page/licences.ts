import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** What the bundler sees lists itself; of the rest only the style sheet and the cut fonts tell. */
const OTHERS = {
  inter: 'inter-ui/LICENSE.txt',
  'noto-serif-sc': '@fontsource/noto-serif-sc/LICENSE',
  tailwindcss: 'tailwindcss/LICENSE',
}

/** Lays the notices of everything that the page contains beside it, in `licences/`. */
export function licences(): Plugin {
  let root = ''
  return {
    name: 'strivon-licences',
    apply: 'build',
    config: () => ({ build: { license: { fileName: 'licences/packages.md' } } }),
    configResolved(config) {
      root = config.root
    },
    async generateBundle() {
      for (const [name, file] of Object.entries(OTHERS)) {
        const source = await readFile(join(root, 'node_modules', file), 'utf8')
        this.emitFile({ type: 'asset', fileName: `licences/${name}.txt`, source })
      }
    },
  }
}
