/*
 * Answers requests for built scripts and style sheets in Vite's preview server with gzip data. The
 * middleware passes a request to `send` only if its path, extension, accepted encoding and file on
 * disk all fit; everything else goes on to the next handler.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { Plugin } from 'vite'

const TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css' }
const compress = promisify(gzip)

/**
 * Serves the built scripts and style sheets compressed and with long-lived caching, as web hosts do, so that measured
 * loading times are realistic.
 */
export function compressedFiles(): Plugin {
  // Holds promises instead of finished buffers, so requests that arrive while a file is still
  // being compressed wait for the same work.
  const kept = new Map<string, Promise<Buffer>>()
  async function send(file: string, response: ServerResponse) {
    if (!kept.has(file))
      kept.set(
        file,
        readFile(file).then((content) => compress(content)),
      )
    const content = await kept.get(file)
    response.setHeader('Content-Type', TYPES[extname(file)]!).setHeader('Content-Encoding', 'gzip')
    response.setHeader('Cache-Control', 'max-age=31536000, immutable').end(content)
  }
  return {
    name: 'strivon-compressed-files',
    configurePreviewServer({ config, middlewares }) {
      const folder = resolve(config.root, config.build.outDir)
      middlewares.use((request, response, next) => {
        const { pathname } = new URL(request.url ?? '/', 'http://localhost')
        const file = join(folder, pathname)
        // Only a name directly below the folder fits: `/assets/main-ab12.js` does,
        // `/assets/fonts/v1/x.js` fails at its second slash. The extension check also guarantees
        // that `send` finds a content type.
        const isBuilt = /^\/assets\/[\w.-]+$/.test(pathname) && extname(file) in TYPES
        const isTaken = /\bgzip\b/.test(String(request.headers['accept-encoding']))
        if (isBuilt && isTaken && existsSync(file)) send(file, response).catch(next)
        else next()
      })
    },
  }
}
