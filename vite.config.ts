import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { localService } from './scripts/local-service.ts'
import { pageParts } from './scripts/page/index.ts'
import { roomFiles } from './scripts/page/room-files.ts'

/** The kit page exists only in development and tests. */
const pages = process.env.WITH_KIT ? ['index.html', 'kit.html'] : ['index.html']

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

export default defineConfig(async ({ command, isPreview }) => {
  const groups = command === 'build' && !isPreview ? await roomFiles(alias, pages) : []
  return {
    plugins: [vue(), tailwindcss(), localService(), ...pageParts()],
    resolve: { alias },
    build: {
      // The oldest web views that we support, and the oldest iPhones
      target: ['chrome91', 'ios15'],
      chunkSizeWarningLimit: 2000,
      rolldownOptions: {
        input: pages,
        // `roomFiles` decides the file of each module, not the way in which it is imported.
        checks: { ineffectiveDynamicImport: false },
        output: {
          codeSplitting: { groups },
        },
      },
    },
  }
})
