import type { Plugin } from 'vite'

/** Also found in texts from which a `RegExp` is made. Outside of patterns, code never has these characters. */
const LOOK_BEHIND = /\(\?<[=!]/

/**
 * Stops the build if a regular expression looks behind, in this project or in a package: iPhones before iOS 16.4 can't
 * read it, and the app may not even start. The built files are searched, as they have neither comments nor unused code.
 */
export const lookBehinds = (): Plugin => ({
  name: 'strivon-look-behinds',
  apply: 'build',
  generateBundle: {
    // After the pages with their inline scripts have been added
    order: 'post',
    handler(_, bundle) {
      for (const file of Object.values(bundle)) {
        const code = file.type === 'chunk' ? file.code : /\.(js|html)$/.test(file.fileName) ? file.source : ''
        if (!LOOK_BEHIND.test(String(code))) continue
        const modules = file.type === 'chunk' ? Object.entries(file.modules) : []
        const found = modules.filter(([, module]) => LOOK_BEHIND.test(module.code ?? '')).map(([id]) => id)
        this.error(
          `iPhones before iOS 16.4 can't read (?<= and (?<! in regular expressions: ${found.join(', ') || file.fileName}`,
        )
      }
    },
  },
})
