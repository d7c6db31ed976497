import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { transformWithOxc, type Connect, type Plugin } from 'vite'

const script = fileURLToPath(new URL('../../service/fake-host.ts', import.meta.url))

/** In development the script is loaded only in tabs that simulate a host, and before the client. */
const LOADER = `if (/[?&]fake-host=/.test(location.search) || sessionStorage.getItem('fake-host.kind')) document.write('<script type="module" src="/fake-host.js"><\\/script>')`

const SCRIPT = '<script type="module" src="/fake-host.js"></script>'

const serveScript: Connect.SimpleHandleFunction = async (_request, response) => {
  const { code } = await transformWithOxc(await readFile(script, 'utf8'), script)
  response.setHeader('Content-Type', 'text/javascript').end(code)
}

/**
 * The HTML file for an address, or the client's `index.html` if there is none. Null for requests that aren't for a page
 */
function builtPage(folder: string, { method, url = '/', headers }: IncomingMessage): string | null {
  const { pathname } = new URL(url, 'http://localhost')
  if (method !== 'GET' || !headers.accept?.includes('text/html') || pathname.startsWith('/api/')) return null
  const files = [pathname, `${pathname}.html`, `${pathname}/index.html`].map((path) => join(folder, path))
  const file = files.find((path) => extname(path) && existsSync(path)) ?? join(folder, 'index.html')
  return file.endsWith('.html') ? file : null
}

/** Sends the page as it was built. The script is added only in a browser session that asked for a simulated host. */
async function sendPage(page: string, { url = '/', headers }: IncomingMessage, response: ServerResponse) {
  const html = await readFile(page, 'utf8')
  const isAsked = /[?&]fake-host=/.test(url)
  if (isAsked) response.setHeader('Set-Cookie', 'fake-host=1; Path=/')
  const hasHost = isAsked || /\bfake-host=/.test(headers.cookie ?? '')
  response.setHeader('Content-Type', 'text/html; charset=utf-8').setHeader('Cache-Control', 'no-cache')
  response.setHeader('Content-Encoding', 'gzip')
  response.end(gzipSync(hasHost ? html.replace('<head>', `<head>${SCRIPT}`) : html))
}

/** Adds `service/fake-host.ts` to pages that ask for a simulated host. It is never part of a build. */
export function fakeHost(): Plugin {
  return {
    name: 'strivon-fake-host',
    apply: 'serve',
    transformIndexHtml: () => [{ tag: 'script', children: LOADER, injectTo: 'head-prepend' }],
    configureServer(server) {
      server.middlewares.use('/fake-host.js', serveScript)
    },
    configurePreviewServer(server) {
      const folder = resolve(server.config.root, server.config.build.outDir)
      server.middlewares.use('/fake-host.js', serveScript)
      server.middlewares.use((request, response, next) => {
        const page = builtPage(folder, request)
        if (page) sendPage(page, request, response).catch(next)
        else next()
      })
    },
  }
}
