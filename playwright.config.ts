import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'

const port = process.env.JOURNEY_PORT ?? '4517'
/** Tests that need a microphone use this browser, because the headless shell has none. */
export const chromium = process.env.CHROMIUM || '/usr/bin/chromium'
const shell = process.env.CHROMIUM_SHELL || '/usr/bin/chromium-headless-shell'

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.spec.ts',
  fullyParallel: true,
  // Each browser renders with several threads, so one worker for each core would be too many.
  workers: Math.ceil(availableParallelism() * 0.6),
  // On a busy machine, any journey may fail once. `npm test` names those that did.
  retries: 1,
  reporter: 'list',
  // Generous, because CI machines can be slow or busy
  timeout: 120_000,
  expect: { timeout: 20_000 },
  use: {
    baseURL: `http://localhost:${port}`,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    // The service worker would download all files for offline use in every journey. `page.spec.ts` allows it.
    serviceWorkers: 'block',
    // It shows the page at each step also without pictures, which would cost almost as much time again.
    trace: { mode: 'retain-on-first-failure', screenshots: false },
    // The mascot and other animations would keep every page rendering. Journeys about motion switch them on.
    contextOptions: { reducedMotion: 'reduce' },
    // A new context for each journey would start a new process with empty caches.
    reuseContext: true,
    launchOptions: {
      executablePath: existsSync(shell) ? shell : chromium,
      // Journeys are too short to benefit from optimised code.
      args: ['--js-flags=--no-opt,--no-maglev,--no-sparkplug', '--in-process-gpu'],
    },
  },
  // Serves a new build, unless `npm test` has just built or a server is already running at `JOURNEY_PORT`.
  webServer: {
    command: `${process.env.IS_BUILT ? '' : 'npm run build && '}npx vite preview --port ${port} --strictPort --bypass-lock`,
    env: { WITH_KIT: '1' },
    // Wait for the service, which starts after the page.
    url: `http://localhost:${port}/api/auth/csrf`,
    reuseExistingServer: Boolean(process.env.JOURNEY_PORT) && !process.env.CI,
    timeout: 300_000,
  },
})
