import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { inject, onTestFinished } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    /** The port at which a test asks for a world, or why the service didn't start */
    worlds: number | string
  }
}

function askForWorld(method: string, path: string) {
  const port = inject('worlds')
  if (typeof port === 'string') throw new Error(port)
  return new Promise<string>((resolve, reject) => {
    // A reused connection might just be closing.
    const to = { port, host: '127.0.0.1', method, path, agent: false }
    const asked = request(to, (answer) => resolve(text(answer)))
    asked.on('error', reject).end()
  })
}

/**
 * Starts a local service with a fresh world, and opens the test's page at its address. What the page doesn't show can
 * be read and changed with `clientFor`, also through `/sample/…`.
 */
export async function startService() {
  const port = await askForWorld('POST', `/${Date.now()}`)
  const url = `http://127.0.0.1:${port}`
  window.happyDOM?.setURL(`${url}/`)
  onTestFinished(() => void askForWorld('DELETE', `/${port}`))
  return { url }
}
