import { serve, type ServerType } from '@hono/node-server'
import { onTestFinished } from 'vitest'
import { createService, createWorld } from '../../service/index.ts'

/**
 * Starts a service in the test's own process, so that the test can look into its fresh world. For tests of the service
 * itself.
 */
export async function startOwnService() {
  const world = createWorld()
  const { fetch } = createService({ world })
  const server = await new Promise<ServerType>((resolve) => {
    const started = serve(
      {
        fetch,
        port: 0,
        hostname: '127.0.0.1',
        overrideGlobalObjects: false,
        // On a busy machine, the service would otherwise close a connection that the test is about to use again.
        serverOptions: { keepAliveTimeout: 60_000 },
      },
      () => resolve(started),
    )
  })
  onTestFinished(() => void server.close())
  const address = server.address()
  if (!address || typeof address === 'string') throw new Error('The service has no port')
  return { url: `http://127.0.0.1:${address.port}`, world }
}
