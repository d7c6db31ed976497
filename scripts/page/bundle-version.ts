import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'

/** Writes this build's version into the page; the native app's live updates compare it. */
export function bundleVersion(): Plugin {
  return {
    name: 'strivon-bundle-version',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        // File names contain a hash of their content.
        const content = html + Object.keys(bundle).sort().join()
        const version = createHash('sha256').update(content).digest('hex').slice(0, 12)
        return [{ tag: 'meta', attrs: { name: 'web-bundle', content: version }, injectTo: 'head' }]
      },
    },
  }
}
