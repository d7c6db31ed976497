import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { localService } from './scripts/local-service.ts'
import { pageParts } from './scripts/page/index.ts'

/** The kit page stands in development and tests only. */
const pages = process.env.WITH_KIT ? ['index.html', 'kit.html'] : ['index.html']

export default defineConfig({
  plugins: [vue(), tailwindcss(), localService(), ...pageParts()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: {
    // The oldest web views to serve.
    target: 'chrome91',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: pages,
      output: {
        codeSplitting: {
          // What many parts of the app need is one file for each floor, else a view would fetch a hundred scraps. Lower
          // counts make fewer files that hold more of what a view doesn't need: tests/weight.spec.ts tells.
          groups: [
            { name: 'kit', test: /node_modules|src.(lib|ui)\b/, minShareCount: 16 },
            { name: 'shared', test: /@lucide|src.lib\b/, minShareCount: 3 },
            { name: 'training', test: /src.(training|home|body)\b/, minShareCount: 5 },
          ],
        },
      },
    },
  },
})
