import { serve, type ServerType } from '@hono/node-server'
import { onTestFinished } from 'vitest'
import { createService, createWorld } from '../../service/index.ts'
import './cookies.ts'

/** A local service with a fresh world on a free port; the test's page stands on its address. */
export async function startService() {
  const world = createWorld()
  const api = createService({ world })
  const server = await new Promise<ServerType>((resolve) => {
    const started = serve(
      { fetch: api.fetch, port: 0, hostname: '127.0.0.1', overrideGlobalObjects: false },
      () => resolve(started),
    )
  })
  const address = server.address()
  if (!address || typeof address === 'string') throw new Error('The service has no port')
  const url = `http://127.0.0.1:${address.port}`
  window.happyDOM?.setURL(`${url}/`)
  onTestFinished(() => void server.close())
  return { url, world }
}
