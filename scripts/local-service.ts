import { getRequestListener } from '@hono/node-server'
import type { Connect, Plugin, ViteDevServer } from 'vite'
import { createLoader } from './lib/loader.ts'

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

export function localService(): Plugin {
  return {
    name: 'strivon-local-service',
    configureServer(server) {
      server.middlewares.use(answer(server))
    },
    async configurePreviewServer(server) {
      const loader = await createLoader()
      server.httpServer.once('close', () => void loader.close())
      server.middlewares.use(answer(loader))
    },
  }
}
