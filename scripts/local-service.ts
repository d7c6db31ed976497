import type { Server } from 'node:http'
import { fileURLToPath } from 'node:url'
import { getRequestListener } from '@hono/node-server'
import { createServer, type Connect, type Plugin, type ViteDevServer } from 'vite'

type ServiceModule = typeof import('../service/index.ts')

const entry = '/service/index.ts'

/** Answers `/api` on the page's own address, in development with the edited code of the moment. */
function answer(server: ViteDevServer): Connect.NextHandleFunction {
  const listener = getRequestListener(
    async (request) => {
      const { sharedService } = (await server.ssrLoadModule(entry)) as ServiceModule
      return sharedService(request)
    },
    { overrideGlobalObjects: false },
  )
  return (request, response, next) => {
    if (!request.url?.startsWith('/api/')) return next()
    listener(request, response).catch(next)
  }
}

/** Preview has no module loader, so it borrows one that watches nothing. */
const quietLoader = (httpServer: Server) =>
  createServer({
    configFile: false,
    appType: 'custom',
    logLevel: 'warn',
    server: { middlewareMode: { server: httpServer }, hmr: false, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
    resolve: { alias: { '@': fileURLToPath(new URL('../src', import.meta.url)) } },
  })

export function localService(): Plugin {
  return {
    name: 'strivon-local-service',
    configureServer(server) {
      server.middlewares.use(answer(server))
    },
    async configurePreviewServer(server) {
      const loader = await quietLoader(server.httpServer as Server)
      server.httpServer.once('close', () => void loader.close())
      server.middlewares.use(answer(loader))
    },
  }
}
