import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { localService } from './scripts/local-service.ts'

export default defineConfig({
  plugins: [vue(), tailwindcss(), localService()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: {
    // The oldest web views to serve.
    target: 'chrome91',
    manifest: true,
    chunkSizeWarningLimit: 2000,
  },
})
