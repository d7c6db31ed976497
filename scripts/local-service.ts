import { existsSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { getRequestListener } from '@hono/node-server'
import type { Connect, Plugin } from 'vite'
import { buildProgram } from './lib/program.ts'

type ServiceModule = typeof import('../service/index.ts')

const entry = 'service/index.ts'

/** Security headers. `frame-ancestors` has no effect in the policy that the page itself contains. */
const HEADERS = {
  'Content-Security-Policy': "frame-ancestors 'self'",
  'Referrer-Policy': 'strict-origin-when-cross-origin',
  'X-Content-Type-Options': 'nosniff',
}

const guard: Connect.NextHandleFunction = (_request, response, next) => {
  for (const [name, value] of Object.entries(HEADERS)) response.setHeader(name, value)
  next()
}

/** Answers `/api` on the page's own address. */
function answer(load: () => Promise<ServiceModule>): Connect.NextHandleFunction {
  const listener = getRequestListener(async (request) => (await load()).sharedService(request), {
    overrideGlobalObjects: false,
  })
  return (request, response, next) => {
    if (!request.url?.startsWith('/api/')) return next()
    listener(request, response).catch(next)
  }
}

/** Otherwise, a missing script would be answered with the page. */
const refuseMissingFiles =
  (folder: string): Connect.NextHandleFunction =>
  ({ url = '/' }, response, next) => {
    const { pathname } = new URL(url, 'http://localhost')
    if (!pathname.startsWith('/assets/') || existsSync(join(folder, pathname))) return next()
    response.writeHead(404).end()
  }

async function loadBuilt(): Promise<ServiceModule> {
  const program = await buildProgram(entry)
  const service = await import(pathToFileURL(program).href)
  rmSync(program)
  return service
}

export function localService(): Plugin {
  return {
    name: 'strivon-local-service',
    configureServer(server) {
      server.middlewares.use(guard)
      // Loaded for each request, so that edits take effect at once
      server.middlewares.use(answer(() => server.ssrLoadModule(`/${entry}`) as Promise<ServiceModule>))
    },
    configurePreviewServer({ config, httpServer, middlewares }) {
      // On a busy machine, a connection would otherwise be closed while a page is about to use it again.
      if ('keepAliveTimeout' in httpServer) httpServer.keepAliveTimeout = 60_000
      // The page can be served while the service is still being built.
      const service = loadBuilt()
      service.then(({ prepare }) => prepare()).catch(console.error)
      middlewares.use(guard)
      middlewares.use(answer(() => service))
      middlewares.use(refuseMissingFiles(resolve(config.root, config.build.outDir)))
    },
  }
}
