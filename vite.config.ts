import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { localService } from './scripts/local-service.ts'
import { pageParts } from './scripts/page/index.ts'
import { startModules } from './scripts/page/start-modules.ts'

/** The kit page stands in development and tests only. */
const pages = process.env.WITH_KIT ? ['index.html', 'kit.html'] : ['index.html']

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

export default defineConfig(async ({ command, isPreview }) => {
  const startOf = command === 'build' && !isPreview ? await startModules(alias, pages) : () => null
  const start = (name: string) => ({
    name: (id: string) => (startOf(id) === name ? name : null),
    debugName: name,
    priority: name === 'page' ? 2 : 1,
  })
  return {
    plugins: [vue(), tailwindcss(), localService(), ...pageParts()],
    resolve: { alias },
    build: {
      // The oldest web views to serve.
      target: 'chrome91',
      chunkSizeWarningLimit: 2000,
      rolldownOptions: {
        input: pages,
        output: {
          codeSplitting: {
            // What many views need beyond the start is one file for each floor, else a view would fetch a hundred
            // scraps. Lower counts make fewer files that hold more of what a view doesn't need.
            groups: [
              start('page'),
              start('landing'),
              start('home'),
              { name: 'kit', test: /node_modules|src.(lib|ui)\b/, minShareCount: 24 },
              { name: 'training', test: /src.(training|home|body)\b/, minShareCount: 8 },
            ],
          },
        },
      },
    },
  }
})
