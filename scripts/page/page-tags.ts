import type { HtmlTagDescriptor, Plugin } from 'vite'

/** Adds tags to the built client page. `tagsFor` gets the build mode. */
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
