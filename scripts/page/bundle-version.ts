import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'

/** Writes into the built page by which name the native shell's live renewal knows this program. */
export function bundleVersion(): Plugin {
  return {
    name: 'strivon-bundle-version',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        // The files' names tell their content.
        const content = html + Object.keys(bundle).sort().join()
        const version = createHash('sha256').update(content).digest('hex').slice(0, 12)
        return [{ tag: 'meta', attrs: { name: 'web-bundle', content: version }, injectTo: 'head' }]
      },
    },
  }
}
