import { defineConfig } from 'vitest/config'
import vite from './vite.config.ts'

export default defineConfig({
  ...vite,
  test: {
    environment: 'happy-dom',
    include: ['{src,service,scripts}/**/*.test.ts'],
    setupFiles: ['tests/support/unit-setup.ts'],
    restoreMocks: true,
    silent: 'passed-only',
    unstubGlobals: true,
    // A runner's day must not depend on the machine's.
    env: { TZ: 'Asia/Shanghai' },
  },
})
