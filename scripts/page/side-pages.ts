import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Builds the survey page together with the client. The legal pages are plain files in `public/`. */
export const sidePages = (): Plugin => ({
  name: 'strivon-side-pages',
  config: () => ({ build: { rolldownOptions: { input: ['survey/index.html'] } } }),
  /** In development, the client would otherwise handle the addresses of the legal pages. */
  configureServer({ config, middlewares }) {
    middlewares.use((request, _response, next) => {
      const { pathname } = new URL(request.url ?? '/', 'http://localhost')
      const file = `${pathname.replace(/\/$/, '')}/index.html`
      if (pathname !== '/' && existsSync(join(config.publicDir, file))) request.url = file
      next()
    })
  },
})
