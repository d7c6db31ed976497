import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Written beside the bundler's own list, which has only the packages that modules import */
const OTHERS = {
  inter: 'inter-ui/LICENSE.txt',
  'noto-serif-sc': '@fontsource/noto-serif-sc/LICENSE',
  tailwindcss: 'tailwindcss/LICENSE',
}

/** Writes the licences of the packages in the build into `licences/`. */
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
