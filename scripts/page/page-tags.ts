import type { HtmlTagDescriptor, Plugin } from 'vite'

/** Writes tags into the client's page when it is built, for the mode in which it is. */
export function pageTags(name: string, tagsFor: (mode: string) => Promise<HtmlTagDescriptor[]>): Plugin {
  let mode = 'production'
  return {
    name,
    apply: 'build',
    configResolved(config) {
      mode = config.mode
    },
    transformIndexHtml: async (_, { path }) => (path === '/index.html' ? tagsFor(mode) : []),
  }
}
