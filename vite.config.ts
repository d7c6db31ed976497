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
    manifest: true,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: pages },
  },
})
