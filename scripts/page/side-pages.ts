import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** The survey's page is built beside the client's; the legal pages are plain files in `public/`. */
export const sidePages = (): Plugin => ({
  name: 'strivon-side-pages',
  config: () => ({ build: { rolldownOptions: { input: ['survey/index.html'] } } }),
  /** In development the client would answer for them. */
  configureServer({ config, middlewares }) {
    middlewares.use((request, _response, next) => {
      const { pathname } = new URL(request.url ?? '/', 'http://localhost')
      const file = `${pathname.replace(/\/$/, '')}/index.html`
      if (pathname !== '/' && existsSync(join(config.publicDir, file))) request.url = file
      next()
    })
  },
})
