/*
 * Collects the files to keep offline from the output folder and writes them as a list into the
 * service worker there. This happens in `writeBundle`, because the files must already be on disk.
 * Built files have a hash in their names and need no revision; the others keep their names, so a
 * hash of their content shows a change.
 */
import { createHash } from 'node:crypto'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'

const FONT_FILES = 'assets/fonts/v1/[name]-[hash][extname]'
/** Needed by old browsers only */
const NOT_KEPT = /-legacy-v1\.css$/
/**
 * Of the fonts, only these three families are kept, as in `assets/fonts/v1/inter-ab12.woff2`.
 */
const KEPT_BUILT = /\.(js|css)$|\/(inter|title|title-latin)-[^/]+\.woff2$/
const KEPT_PUBLIC =
  /^(register-service-worker\.js|manifest\.webmanifest|favicon\.\w+|icons\/.+|legal\/.+\.css)$/

const revisionOf = (content: Buffer) => createHash('sha256').update(content).digest('hex').slice(0, 32)

/** Writes a list of the files that are needed offline into the service worker, which caches them. */
export function offlineFiles(): Plugin {
  let folder = ''
  return {
    name: 'strivon-offline-files',
    apply: 'build',
    config: () => ({
      build: {
        rolldownOptions: {
          output: {
            assetFileNames: ({ names }) =>
              /\.woff2?$/.test(names[0] ?? '') ? FONT_FILES : 'assets/[name]-[hash][extname]',
          },
        },
      },
    }),
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir)
    },
    async writeBundle() {
      const entries = await readdir(folder, { recursive: true })
      // Windows separators would fit neither the patterns below nor the URLs in the list.
      const paths = entries.map((path) => path.replaceAll('\\', '/')).sort()
      const built = paths.filter(
        (path) => path.startsWith('assets/') && KEPT_BUILT.test(path) && !NOT_KEPT.test(path),
      )
      const kept = paths.filter((path) => KEPT_PUBLIC.test(path))
      const files = [
        ...built.map((url) => ({ url, revision: null })),
        ...(await Promise.all(
          kept.map(async (url) => ({ url, revision: revisionOf(await readFile(join(folder, url))) })),
        )),
      ]
      const worker = join(folder, 'service-worker.js')
      const script = await readFile(worker, 'utf8')
      // The worker must contain exactly this empty list, since `replace` leaves any other text as
      // it is.
      await writeFile(worker, script.replace('const FILES = []', `const FILES = ${JSON.stringify(files)}`))
    },
  }
}
