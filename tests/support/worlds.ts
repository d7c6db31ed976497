import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { serve, type ServerType } from '@hono/node-server'
import { createService, createWorld } from '../../service/index.ts'

/**
 * The one service of all page tests, in a process of its own. POST opens a fresh world, whose time is that in the
 * address, and answers the port at which it is found; DELETE with that port closes it. The lives that all worlds begin with are made once.
 */
const opened = new Map<string, ServerType>()

const door = createServer((request, response) => {
  const named = request.url!.slice(1)
  if (request.method === 'DELETE') {
    opened.get(named)?.close()
    opened.delete(named)
    response.end()
    return
  }
  const world = createWorld()
  const testsClock = Number(named) - Date.now()
  // Who stands still in another year takes the world along.
  if (Math.abs(testsClock) > 1000) world.clockOffset = testsClock
  const { fetch } = createService({ world })
  const server = serve({ fetch, port: 0, hostname: '127.0.0.1' }, (address) => {
    opened.set(String(address.port), server)
    response.end(String(address.port))
  })
})
door.listen(0, '127.0.0.1', () => process.send!((door.address() as AddressInfo).port))
process.once('disconnect', () => process.exit())
