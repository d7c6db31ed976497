import type { Plugin } from 'vite'

/**
 * Chromium then compiles all functions of the file in the background while it loads, instead of each at its first call.
 * Other browsers ignore it.
 */
const HINT = '//# allFunctionsCalledOnLoad\n'

/**
 * Puts the hint at the start of the scripts, the only place where it counts. The page's first scripts go without it:
 * they load before the first paint, which would have to share the processor.
 */
export function compiledEarly(): Plugin {
  let root = ''
  return {
    name: 'strivon-compiled-early',
    apply: 'build',
    configResolved(config) {
      root = config.root
    },
    generateBundle: {
      // Vite itself adds a first line to some files, and does so late.
      order: 'post',
      handler(_, bundle) {
        const scripts = Object.values(bundle).filter((file) => file.type === 'chunk')
        const first = new Set<string>()
        function addWithImports(fileName: string) {
          const script = bundle[fileName]
          if (script?.type !== 'chunk' || first.has(fileName)) return
          first.add(fileName)
          script.imports.forEach(addWithImports)
        }
        // The questionnaires have an `index.html`, too, and the order of the files varies.
        const start = scripts.find((script) => script.facadeModuleId === `${root}/index.html`)
        if (start) addWithImports(start.fileName)
        for (const script of scripts) if (!first.has(script.fileName)) script.code = HINT + script.code
      },
    },
  }
}
