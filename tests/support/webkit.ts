import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { expect } from '@playwright/test'
import { isInstalled } from './installed.ts'

/** How long an element may take until it can be pressed */
const PATIENCE = { timeout: 20_000 }

type Reference = Record<string, string>

async function freePort() {
  const server = createServer().listen(0)
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}

/** Finds a control by its text or label; of several, the last one, which usually lies on top. */
async function findNamed(name: string, { timeout }: typeof PATIENCE): Promise<Element | undefined> {
  const wordsOf = (element: Element) => [
    element.getAttribute('aria-label'),
    element.textContent?.trim(),
    ...[...((element as HTMLInputElement).labels ?? [])].map((label) => label.textContent?.trim()),
  ]
  for (const until = Date.now() + timeout; Date.now() < until;) {
    const usable = [...document.querySelectorAll('button, a, input, textarea, [role]')].filter(
      (element) => element.checkVisibility() && !element.matches(':disabled, [aria-disabled="true"]'),
    )
    const found = usable.filter((element) => wordsOf(element).includes(name)).at(-1)
    if (found) return found
    // oxlint-disable-next-line no-await-in-loop -- until it is there
    await new Promise((resolve) => void setTimeout(resolve, 50))
  }
}

/**
 * Drives Debian's WebKit, which renders like Safari on an iPhone. Like a runner, it can only press what isn't
 * covered. It saves files in `home`.
 */
export async function openWebKit(home: string) {
  const screen = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [display] = await once(screen.stdio[3]!, 'data')
  const port = await freePort()
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    stdio: 'ignore',
    env: {
      ...process.env,
      HOME: home,
      DISPLAY: `:${String(display).trim()}`,
      TZ: 'Asia/Shanghai',
      // In containers and for root the sandbox fails, and there may be no graphics card.
      WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
      WEBKIT_DISABLE_DMABUF_RENDERER: '1',
      LIBGL_ALWAYS_SOFTWARE: '1',
    },
  })

  async function call<Value>(method: string, path: string, body?: unknown): Promise<Value> {
    const signal = AbortSignal.timeout(2 * PATIENCE.timeout)
    const url = `http://127.0.0.1:${port}${path}`
    const answer = await fetch(url, { method, signal, body: body ? JSON.stringify(body) : null })
    const { value } = await answer.json()
    if (!answer.ok) throw new Error(`WebKit, ${path.split('/').at(-1)}: ${value.error}, ${value.message}`)
    return value
  }
  while (!(await call('GET', '/status').catch(() => null)));
  const { sessionId } = await call<{ sessionId: string }>('POST', '/session', { capabilities: {} })
  const send = <Value>(path: string, body: unknown = {}) =>
    call<Value>('POST', `/session/${sessionId}/${path}`, body)
  const resize = (width: number, height: number) => send('window/rect', { width, height })
  // The window has a minimum width, so it may stay wider.
  await resize(390, 844)

  /** Runs `work` in the page, like `page.evaluate`. */
  async function run<Args extends unknown[], Result>(
    work: (...args: Args) => Promise<Result> | Result,
    ...args: Args
  ): Promise<Result> {
    const script = `const done = arguments[arguments.length - 1]
      Promise.resolve((${work})(...arguments)).then((value) => done({ value }), (error) => done({ error: String(error) }))`
    const { value, error } = await send<{ value: Result; error?: string }>('execute/async', { script, args })
    if (error) throw new Error(`WebKit's page: ${error}`)
    return value
  }
  async function idOf(name: string) {
    const found = (await run(findNamed, name, PATIENCE)) as unknown as Reference | undefined
    if (!found) throw new Error(`WebKit shows no “${name}”`)
    return Object.values(found)[0]
  }

  return {
    run,
    resize,
    open: (url: string) => send('url', { url }),
    /** What is on the screen, as a PNG in base64 */
    picture: () => call<string>('GET', `/session/${sessionId}/screenshot`),
    keep: (name: string, value: string) => send('cookie', { cookie: { name, value } }),
    press: (name: string) => expect(async () => send(`element/${await idOf(name)}/click`)).toPass(PATIENCE),
    write: async (name: string, text: string) => send(`element/${await idOf(name)}/value`, { text }),
    close() {
      driver.kill()
      // This ends the browser, too.
      screen.kill()
    },
  }
}
export const hasWebKit = ['WebKitWebDriver', 'Xvfb'].every(isInstalled)
