import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { serve, type ServerType } from '@hono/node-server'
import { createService, createWorld } from '../../service/index.ts'

/** On a busy machine, a connection would otherwise be closed while a page is about to use it again. */
const serverOptions = { keepAliveTimeout: 60_000 }
const opened = new Map<string, ServerType>()

/**
 * The service that all page tests share, in a process of its own. `POST /<time>` creates a fresh world at that time and
 * answers with its port, `DELETE /<port>` closes it. Worlds that begin on the same day share the activities generated
 * for it.
 */
const worldServer = createServer((request, response) => {
  const named = request.url!.slice(1)
  if (request.method === 'DELETE') {
    opened.get(named)?.close()
    opened.delete(named)
    response.end()
    return
  }
  const world = createWorld()
  const testsClock = Number(named) - Date.now()
  // If the test has moved its clock, the world starts at the test's time. On a busy machine, the request may take seconds.
  if (Math.abs(testsClock) > 60_000) world.clockOffset = testsClock
  const { fetch } = createService({ world })
  const server = serve({ fetch, port: 0, hostname: '127.0.0.1', serverOptions }, (address) => {
    opened.set(String(address.port), server)
    response.end(String(address.port))
  })
})
worldServer.listen(0, '127.0.0.1', () => process.send!((worldServer.address() as AddressInfo).port))
process.once('disconnect', () => process.exit())
